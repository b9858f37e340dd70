// A question may come by itself: the network is back, or a colleague was faster. Under somebody's fingers it would take the
// focus, and the rest of their sum would land in its field. In the place of another one it would take that one's answer.
import { sleep } from "../async";
import { hand } from "../dom/hands";
import { closeLeftQuestions, isQuestionOpen, raiseQuestion } from "./kept-dialogs";

/** Whoever has just come to a field is about to type. */
const ARRIVAL_MS = 1500;

/** What is half typed may wait long for its next key. Then it is the answer to an earlier press that waits too long. */
const REST_MS = 30_000;

/** A press that leaves the field has ended by the second look, and the second tap on an answer by the third. */
const LOOK_MS = 200;
const LOOKS = 3;

let typesUntil = 0;
let pressedAt = Number.NEGATIVE_INFINITY;

/** Between two fields nothing has the focus, and the first one's `change` may ask just then. */
let isOnTheWay = false;

const takesText = (target: EventTarget | null) => target instanceof Element && target.matches(":read-write");

function comeToField(): void {
  typesUntil = performance.now() + ARRIVAL_MS;
  isOnTheWay = true;
  setTimeout(() => {
    isOnTheWay = false;
  });
}

/** After a press, Enter, Escape, Back or a dropped file a question is the answer to that. */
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
    // An answer leads back to where the person was.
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

// Of a field that keeps the caret: it has been handed over as it stands. A look into another window is reported so, too.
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

/** The same question, which waits for whoever types, and for the answer to the one before. */
export function withFreeHands<About extends unknown[], Answer>(
  ask: (...about: About) => Promise<Answer>,
): (...about: About) => Promise<Answer> {
  return async function askInTurn(...about) {
    if (areHandsFree()) return ask(...about);
    // One that was asked on an earlier screen is over, and a form may have opened over this screen's.
    closeLeftQuestions();
    raiseQuestion();
    await handsAreFree();
    return askInTurn(...about);
  };
}
