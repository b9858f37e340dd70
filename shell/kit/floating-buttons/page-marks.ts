/**
 * What stands open, as classes of the body. `body:has(…)` would restyle much of the page at every key. Each selector
 * begins with an id, so that looking for it costs nothing.
 */
const MARKS = {
  "has-check-dialog": "#checkDialog[open]",
  "has-chat-launcher": "#teamChatDockLauncher:not([hidden]), #teamChatDock:not([hidden])",
  "has-lightbox": "#mediaLightbox:not([hidden])",
  "has-open-room": '#teamChatRoot > .tq-chat[data-pane="conversation"]',
};

export function syncPageMarks(): void {
  for (const [mark, selector] of Object.entries(MARKS)) {
    document.body.classList.toggle(mark, document.querySelector(selector) !== null);
  }
}
