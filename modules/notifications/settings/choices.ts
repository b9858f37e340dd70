// What a person sets here holds on screen at once, goes out one after another, and springs back where it is refused.
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import type { Command } from "../../../lib/screen/command";
import { isFailed, report } from "../../../lib/screen/outcome";
import type { Read } from "../../../lib/screen/read";

export interface Choice<Data> {
  path: string;
  apply(data: Data): Data;
  /** Made when its turn comes, so that nothing refused before it goes along. */
  body(chosen: Data): object;
  /** What the server has kept. */
  accept(reply: Reply, chosen: Data): Data;
}

interface Choices<Data> {
  /** With all that is on its way. */
  readonly data: Data | undefined;
  readonly isSaving: boolean;
  choose(choice: Choice<Data>): Promise<void>;
}

export function createChoices<Data>(
  host: Pick<Host, "toast" | "signal">,
  { read, command, paint }: { read: Read<Data>; command: Command; paint(): void },
): Choices<Data> {
  const waiting = new Set<Choice<Data>>();
  let line = Promise.resolve();

  async function save(choice: Choice<Data>): Promise<void> {
    const chosen = read.data && choice.apply(read.data);
    const outcome = chosen && (await command.send({ path: choice.path, body: choice.body(chosen) }));
    waiting.delete(choice);
    if (outcome?.kind === "accepted") read.amend((data) => choice.accept(outcome.reply, choice.apply(data)));
    paint();
    if (!outcome || !isFailed(outcome)) return;
    report(host, outcome);
    // It may have been applied all the same.
    if (outcome.kind === "unanswered") void read.refresh();
  }

  return {
    get data() {
      let { data } = read;
      for (const { apply } of waiting) data &&= apply(data);
      return data;
    },
    get isSaving() {
      return waiting.size > 0;
    },
    choose(choice) {
      waiting.add(choice);
      paint();
      line = line.then(() => save(choice));
      return line;
    },
  };
}
