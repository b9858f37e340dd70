// Open dialogs hear of a new address before the router does, which waits for their answers: one that holds typed input
// asks first.

/** Hears the new address, if it is one. Answers nothing when it has nothing to ask. */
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

// As the script is read: the window's listeners are called in the order in which they came.
addEventListener("hashchange", askDialogs);

/** Until the returned function is called. */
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

/** With the address at which each was asked. A notice outlives that: it has to be read. */
const questions = new Map<HTMLDialogElement, string | undefined>();

/** Shows a question that belongs to the screen on display, or a notice. */
export function showQuestion(dialog: HTMLDialogElement, isNotice = false): void {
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

const openQuestion = () => [...questions.keys()].find((dialog) => dialog.open);

/** Whether somebody has an answer to give, which takes the next question's place. */
export const isQuestionOpen = () => openQuestion() !== undefined;

export function isAsking(): boolean {
  return [...questions].some(([dialog, address]) => dialog.open && address !== undefined);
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
