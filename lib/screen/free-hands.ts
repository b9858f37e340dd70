// A question may come by itself: the network is back, or a colleague was faster. Under somebody's fingers it would take the
// focus, and the rest of their sum would land in its field.
import { sleep } from "../async";
import { isAsking } from "./kept-dialogs";

/** Whoever has just come to a field is about to type. */
const ARRIVAL_MS = 1500;

/** A press that leaves the field has ended by the second look. */
const LOOK_MS = 200;
const LOOKS = 2;

let typesUntil = 0;

const takesText = (target: EventTarget | null) => target instanceof Element && target.matches(":read-write");
const comeToField = () => {
  typesUntil = performance.now() + ARRIVAL_MS;
};

/** After a press, Enter, Escape or another address a question is the answer to that. */
function endTyping(): void {
  typesUntil = 0;
}

addEventListener("hashchange", endTyping, true);
addEventListener("click", ({ target }) => (takesText(target) ? comeToField() : endTyping()), true);
addEventListener("keydown", ({ key }) => ["Enter", "Escape"].includes(key) && endTyping(), true);
// Once the screen's own keys are through: in a list, Enter leads to the next field.
addEventListener("keydown", ({ key, target }) => {
  if (key === "Tab" || (target !== document.activeElement && takesText(document.activeElement))) comeToField();
});
addEventListener(
  "input",
  ({ target }) => {
    // What is half typed may wait long for its next key.
    typesUntil = takesText(target) ? Number.POSITIVE_INFINITY : 0;
  },
  true,
);

// Of a field that keeps the caret: it has been handed over as it stands. A look into another window is reported so, too.
addEventListener(
  "change",
  ({ target }) => target === document.activeElement && document.hasFocus() && endTyping(),
  true,
);

export function isTyping(): boolean {
  return performance.now() < typesUntil && takesText(document.activeElement);
}

/** Resolves once nobody types and no other question is open. */
export async function handsAreFree(): Promise<void> {
  for (let looks = 0; looks < LOOKS; ) {
    await sleep(LOOK_MS);
    looks = isTyping() || isAsking() ? 0 : looks + 1;
  }
}

/** The same question, which waits for whoever types. */
export function withFreeHands<About extends unknown[], Answer>(
  ask: (...about: About) => Promise<Answer>,
): (...about: About) => Promise<Answer> {
  return (...about) => (isTyping() ? handsAreFree().then(() => ask(...about)) : ask(...about));
}
