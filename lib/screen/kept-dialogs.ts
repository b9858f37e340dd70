// Dialogs that ask before another address takes their typed input away. The router waits for the answers.
const questions = new Set<Promise<boolean>>();

/** Called as the browser tells of the new address, before the router hears of it. */
export function holdAddress(mayGo: Promise<boolean>): void {
  questions.add(mayGo);
  setTimeout(() => questions.delete(mayGo));
}

/** To be called as soon as the browser has told of the new address. */
export async function mayChangeAddress(): Promise<boolean> {
  return (await Promise.all(questions)).every(Boolean);
}
