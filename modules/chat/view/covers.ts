/** What may stand open over the chat. */
export const COVERS = "dialog[open], .tq-menu:not([hidden])";
