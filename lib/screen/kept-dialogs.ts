// The person presses Back while a form with typed text is open. The form asks whether to discard it, and the router waits for
// the answer before it changes the screen.

/** Answers whether the person may go. `address` is missing when only the city changes. Undefined: nothing has to be asked. */
type GiveWay = (address?: string) => Promise<boolean> | undefined;

const open = new Set<GiveWay>();
let answers: readonly Promise<boolean>[] = [];

const ask = (address?: string) => [...open].flatMap((giveWay) => giveWay(address) ?? []);

function askDialogs(): void {
  answers = ask(location.href);
  setTimeout(() => {
    answers = [];
  });
}

// Bound while the script loads, and so before the router's: listeners are called in the order in which they were added.
addEventListener("hashchange", askDialogs);

/** The returned function ends it. */
export function hearOfAddresses(giveWay: GiveWay): () => void {
  open.add(giveWay);
  return () => open.delete(giveWay);
}

/** To be called as soon as the browser has told of the new address. */
export async function mayChangeAddress(): Promise<boolean> {
  return (await Promise.all(answers)).every(Boolean);
}

/** A form that stayed open would be about the city that is left, over the screen of another. */
export async function mayChangeCity(): Promise<boolean> {
  return (await Promise.all(ask())).every(Boolean);
}

/** Each question with the address of its screen. A notice has none: it stays until it is read, whatever screen is open. */
const questions = new Map<HTMLDialogElement, string | undefined>();

/** Those whose answer is on its way to the server. What the write itself asks comes over them. */
const answered = new WeakSet<HTMLDialogElement>();

export const isBeingAnswered = (dialog: HTMLDialogElement) => answered.has(dialog);

/** Keeps an answered question, with what was typed, until its write has ended. */
export async function whileAnswered<Result>(dialog: HTMLDialogElement, write: () => Promise<Result>): Promise<Result> {
  answered.add(dialog);
  return write().finally(() => answered.delete(dialog));
}

/** Shows a question that belongs to the screen on display, or a notice. */
export function showQuestion(dialog: HTMLDialogElement, isNotice = false): void {
  answered.delete(dialog);
  questions.set(dialog, isNotice ? undefined : location.href);
  dialog.showModal();
}

/**
 * To be called when the next screen opens: what was asked on the one before closes as if cancelled. Not earlier, since a
 * screen may wait for the answer before it lets the person go.
 */
export function closeLeftQuestions(): void {
  for (const [dialog, address] of questions) {
    if (dialog.open && (address ?? location.href) === location.href) continue;
    questions.delete(dialog);
    dialog.close();
  }
}

const openQuestion = () => [...questions.keys()].find((dialog) => dialog.open && !answered.has(dialog));

/** Whether a question or notice is open. The next one has to wait. */
export const isQuestionOpen = () => openQuestion() !== undefined;

export function isAsking(): boolean {
  return [...questions].some(([dialog, address]) => dialog.open && address !== undefined && !answered.has(dialog));
}

/** The open question has to be answered before the next, so it comes out from under a form that has opened since. */
export function raiseQuestion(): void {
  const dialog = openQuestion();
  if (!dialog) return;
  const { left, top, width, height } = dialog.getBoundingClientRect();
  const covering = document.elementFromPoint(left + width / 2, top + height / 2)?.closest("dialog");
  if (!covering || covering === dialog) return;
  dialog.close();
  dialog.showModal();
}
