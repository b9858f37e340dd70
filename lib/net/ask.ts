import { waitAtMost } from "../async";
import { asRecord } from "../parse";

interface Listener {
  postMessage(message: unknown, transfer: Transferable[]): void;
}

/** Between the page and its service worker. Nothing when no answer came in time. */
export async function ask(
  listener: Listener,
  question: object,
  patienceMs: number,
): Promise<Record<string, unknown> | undefined> {
  const { port1, port2 } = new MessageChannel();
  const reply = new Promise<Record<string, unknown>>((resolve) => {
    port1.onmessage = ({ data }) => resolve(asRecord(data));
    listener.postMessage(question, [port2]);
  });
  const answer = await waitAtMost(reply, patienceMs).catch(() => undefined);
  port1.close();
  return answer;
}
