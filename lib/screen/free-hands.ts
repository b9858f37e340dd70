// Some questions come by themselves: the network is back, or a colleague was faster. Anna is typing 1500 just then. The dialog
// would take the focus after "15", and "00" would go into its field. So a question waits until nobody types, and until no other
// one is open, whose answer it might get.
import { sleep } from "../async";
import { hand } from "../dom/hands";
import { closeLeftQuestions, isQuestionOpen, raiseQuestion } from "./kept-dialogs";

/** Whoever has just come to a field is about to type. */
const ARRIVAL_MS = 1500;

/** After so long without a key the question comes all the same: the person may wait for it. */
const REST_MS = 30_000;

/** Several looks, so that a press which leaves the field, or the second tap of a double one, has ended by the last. */
const LOOK_MS = 200;
const LOOKS = 3;

let typesUntil = 0;
let pressedAt = Number.NEGATIVE_INFINITY;

/** On the way from one field to the next: nothing has the focus, and the first one's `change` may bring a question just then. */
let isOnTheWay = false;

const takesText = (target: EventTarget | null) => target instanceof Element && target.matches(":read-write");

function comeToField(): void {
  typesUntil = performance.now() + ARRIVAL_MS;
  isOnTheWay = true;
  setTimeout(() => {
    isOnTheWay = false;
  });
}

/** After a press, Enter, Escape, Back or a dropped file the person expects an answer: a question may come at once. */
export function endTyping(): void {
  typesUntil = 0;
}

// In a dialog a phone's Back is neither a key nor another address, only a `cancel`.
for (const type of ["hashchange", "popstate", "cancel", "submit", "drop"]) addEventListener(type, endTyping, true);
addEventListener(
  "mousedown",
  ({ target }) => takesText(target) && target !== document.activeElement && comeToField(),
  true,
);
addEventListener(
  "click",
  ({ target }) => {
    if (takesText(target)) return comeToField();
    endTyping();
    // The click that answers a question opens no field: the focus goes back to where the person was.
    pressedAt = isQuestionOpen() ? Number.NEGATIVE_INFINITY : performance.now();
  },
  true,
);
// The field that a press has opened, such as that for a check's new sum, is there to be typed into.
addEventListener("focusin", ({ target }) => {
  const isOpened = performance.now() - pressedAt < ARRIVAL_MS;
  if (isOpened && takesText(target)) typesUntil = performance.now() + REST_MS;
});
addEventListener("keydown", ({ key }) => ["Enter", "Escape"].includes(key) && endTyping(), true);
// Once the screen's own keys are through: in a list, Enter leads to the next field.
addEventListener("keydown", ({ key, target }) => {
  if (key === "Tab" || (target !== document.activeElement && takesText(document.activeElement))) comeToField();
});
addEventListener(
  "input",
  ({ target }) => {
    typesUntil = takesText(target) ? performance.now() + REST_MS : 0;
  },
  true,
);

// A field that reports `change` and keeps the focus has handed its value over. The browser reports the same when the person only
// looks into another window.
addEventListener(
  "change",
  ({ target }) => target === document.activeElement && document.hasFocus() && endTyping(),
  true,
);

export function isTyping(): boolean {
  return performance.now() < typesUntil && (isOnTheWay || takesText(document.activeElement));
}

/**
 * Whether a question may come now: nobody types, and no other one is open. Nor is anybody in the middle of a press, which may open
 * a field to type into.
 */
export const areHandsFree = () => !hand.isPressing && !isTyping() && !isQuestionOpen();

/** Resolves once they have been free for a moment. What a question was to be about may have changed by then. */
export async function handsAreFree(): Promise<void> {
  for (let looks = 0; looks < LOOKS; ) {
    await sleep(LOOK_MS);
    looks = areHandsFree() ? looks + 1 : 0;
  }
}

/** Makes the question `ask` wait until the hands are free. */
export function withFreeHands<About extends unknown[], Answer>(
  ask: (...about: About) => Promise<Answer>,
): (...about: About) => Promise<Answer> {
  return async function askInTurn(...about) {
    if (areHandsFree()) return ask(...about);
    // A question of an earlier screen closes. One of this screen comes out from under a form that has opened over it.
    closeLeftQuestions();
    raiseQuestion();
    await handsAreFree();
    return askInTurn(...about);
  };
}
