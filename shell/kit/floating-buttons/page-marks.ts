/**
 * What stands open, as classes of the body. `body:has()` would restyle much of the page at every key. Each selector
 * begins with an id and stands alone, so that looking for it costs nothing: for a list of selectors, the browser goes
 * through the whole document.
 */
const MARKS = {
  "has-check-dialog": ["#checkDialog[open]"],
  "has-chat-launcher": ["#teamChatDockLauncher:not([hidden])", "#teamChatDock:not([hidden])"],
  "has-lightbox": ["#mediaLightbox:not([hidden])"],
  "has-open-room": ['#teamChatRoot > .tq-chat[data-pane="conversation"]'],
};

export function syncPageMarks(): void {
  for (const [mark, selectors] of Object.entries(MARKS)) {
    const isOpen = selectors.some((selector) => document.querySelector(selector) !== null);
    document.body.classList.toggle(mark, isOpen);
  }
}
