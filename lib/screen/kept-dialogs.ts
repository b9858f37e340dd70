// Open dialogs hear of a new address before the router does, which waits for their answers: one that holds typed input
// asks first.

/** Answers nothing when it has nothing to ask. */
type GiveWay = () => Promise<boolean> | undefined;

const open = new Set<GiveWay>();
let answers: readonly Promise<boolean>[] = [];

function askDialogs(): void {
  answers = [...open].flatMap((giveWay) => giveWay() ?? []);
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

/** With the address at which each was asked. */
const questions = new Map<HTMLDialogElement, string>();

/** Shows a question that belongs to the screen on display. A notice outlives that: it has to be read. */
export function showQuestion(dialog: HTMLDialogElement, isNotice = false): void {
  if (isNotice) questions.delete(dialog);
  else questions.set(dialog, location.href);
  // One that is open may lie out of reach, under a form that has opened since.
  dialog.close();
  dialog.showModal();
}

/**
 * To be called when the next screen opens: what was asked on the one before closes as if cancelled. Not earlier, since a
 * screen may wait for the answer before it lets the person go.
 */
export function closeLeftQuestions(): void {
  for (const [dialog, address] of questions) {
    if (dialog.open && address === location.href) continue;
    questions.delete(dialog);
    dialog.close();
  }
}

export function isAsking(): boolean {
  return [...questions.keys()].some((dialog) => dialog.open);
}
