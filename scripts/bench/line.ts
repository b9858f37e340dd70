// A phone line between the browser and the server. It lies outside the browser, so the page, its service worker
// and the browser's own requests all share it, and none of them can get round it.
import { once } from "node:events";
import { connect, createServer, type Socket } from "node:net";
import { sleep } from "../../lib/async";

export const ROUND_TRIP_MS = 150;
export const MEGABITS = 1.6;

/**
 * 1.6 megabits a second are 200 bytes a millisecond, so a full packet occupies the line for 7.3
 * ms.
 */
const BYTES_PER_MS = (MEGABITS * 1000) / 8;
const PACKET_BYTES = 1460;

type Receiver = (packet: Buffer) => void;

/** The connections take turns, a packet each. */
function createDirection(): (receiver: Receiver, bytes: Buffer) => void {
  // The order of the keys is the queue. A receiver that is already waiting keeps its place when
  // more bytes are added.
  const waiting = new Map<Receiver, Buffer>();
  let isSending = false;

  async function sendAll(): Promise<void> {
    isSending = true;
    // When the line will have finished the packets so far. Counting on from this, not from the
    // moment of waking, keeps a late timer from slowing the line: the next sleep is shorter by as
    // much.
    let freeAt = performance.now();
    // A Map's loop also reaches entries set while it runs. With 3000 bytes for A and 1000 for B,
    // it sends 1460 to A, 1000 to B, then 1460 and 80 to A.
    for (const [receiver, bytes] of waiting) {
      const packet = bytes.subarray(0, PACKET_BYTES);
      // Deleted first, so that setting the rest puts it at the end of the queue.
      waiting.delete(receiver);
      if (bytes.length > PACKET_BYTES) waiting.set(receiver, bytes.subarray(PACKET_BYTES));
      freeAt += packet.length / BYTES_PER_MS;
      await sleep(freeAt - performance.now());
      // Not awaited: the delay holds up no later packet, and many can be on their way at once.
      setTimeout(receiver, ROUND_TRIP_MS / 2, packet);
    }
    isSending = false;
  }

  return (receiver, bytes) => {
    waiting.set(receiver, Buffer.concat([waiting.get(receiver) ?? Buffer.alloc(0), bytes]));
    if (!isSending) void sendAll();
  };
}

export async function openLine(serverUrl: string) {
  const { hostname, port } = new URL(serverUrl);
  const [up, down] = [createDirection(), createDirection()];
  const requests: { at: number; path: string }[] = [];
  const packets: { at: number; bytes: number; path: string }[] = [];
  let isSlow = true;

  function carry(browser: Socket): void {
    let server: Socket | undefined;
    let asked = "";
    const toBrowser: Receiver = (packet) => {
      packets.push({ at: Date.now(), bytes: packet.length, path: asked });
      browser.write(packet);
    };
    const toServer: Receiver = (packet) => {
      // The server drops a connection that has been idle.
      if (!server?.writable) {
        server = connect({ host: hostname, port: Number(port), noDelay: true }).on("error", () => browser.destroy());
        // Looked up for each chunk, so a change of speed also reaches connections already open.
        server.on("data", (bytes) => (isSlow ? down(toBrowser, bytes) : toBrowser(bytes)));
      }
      server.write(packet);
    };
    browser.on("data", (bytes) => {
      // A chunk that does not begin with a request line, such as more of a body, leaves `asked` as
      // it was.
      const path = /^[A-Z]+ (\/\S*) HTTP/.exec(bytes.toString("latin1"))?.[1];
      if (path) requests.push({ at: Date.now(), path });
      asked = path ?? asked;
      if (isSlow) up(toServer, bytes);
      else toServer(bytes);
    });
    // An error without a listener would end the process. The close that follows it takes the
    // server's side down too.
    browser.on("error", () => {}).on("close", () => server?.destroy());
  }

  const entrance = createServer({ noDelay: true }, carry).listen(0, hostname);
  await once(entrance, "listening");
  const address = entrance.address();

  return {
    url: `http://${hostname}:${typeof address === "object" ? address?.port : ""}`,
    /** What the browser asked for in that time, and how many bytes it got, headers included. */
    traffic(from: number, to: number) {
      const inTime = ({ at }: { at: number }) => at >= from && at <= to;
      const [asked, arrived] = [requests.filter(inTime), packets.filter(inTime)];
      const sumOf = (some: typeof packets) => some.reduce((sum, { bytes }) => sum + bytes, 0);
      return {
        paths: asked.map(({ path }) => path),
        bytes: sumOf(arrived),
        files: asked.map(({ at, path }) => {
          const own = arrived.filter((packet) => packet.path === path);
          // NaN when nothing arrived for the path in that time.
          return { path, askedMs: at - from, lastMs: (own.at(-1)?.at ?? Number.NaN) - from, bytes: sumOf(own) };
        }),
      };
    },
    makeFast(isFast = true): void {
      isSlow = !isFast;
    },
    close: () => void entrance.close(),
  };
}
