// What one open directory knows and may do. The dialog around it only paints and listens.
import type { Host } from "../../../contracts/host";
import type { PointChange, PointDirectoryCommand } from "../../../contracts/points";
import { errorMessage } from "../../../lib/parse";
import { isFailed } from "../../../lib/screen/outcome";
import type { DirectoryView } from "./markup";
import { type Directory, keepPending, pendingCommand, readDirectory, type SentCommand, sendCommand } from "./requests";

/**
 * Actor and city are fixed for the session's whole life. When either changes on screen,
 * isCurrent() turns false and the session stops; it does not move to the new scope.
 */
export interface PointDirectoryOptions {
  city: string;
  cityTitle?: string;
  actorKey: string;
  /** Whether the account, the city and the plan that opened the directory are still the ones on screen. */
  isCurrent(): boolean;
  /** Reloads the plan's point list; false when that failed. */
  onChange?(): Promise<boolean | undefined>;
}

type Status = DirectoryView["status"];

/** Scopes whose last confirmed change has not reached the plan's point list yet. */
const owingPlanRefresh = new Set<string>();

export function createSession(host: Host, options: PointDirectoryOptions, changed: () => void) {
  const { city, isCurrent } = options;
  // JSON keeps the two parts apart, so "a" with "bc" and "ab" with "c" remain different scopes.
  const scope = JSON.stringify([options.actorKey, city]);
  let directory: Directory | undefined;
  // Falls at the start of every read and after a 403 or 409, and rises only when a read succeeds.
  // The directory stays meanwhile, so the old list can still be shown.
  let isReadCurrent = false;
  let isBusy = false;
  let status: Status = { text: "" };

  const manages = () => isCurrent() && directory?.mayManage === true;
  // Worked out anew at each call, because the account on screen and the stored command can change
  // without the session noticing. A waiting command blocks every new one, so a scope has one in
  // flight.
  const mayWrite = () =>
    manages() && isReadCurrent && !owingPlanRefresh.has(scope) && !isBusy && !pendingCommand(scope);

  function say(next: Status): void {
    status = next;
    changed();
  }

  // The flag changes before each say(), so the paint that follows already shows the right locks. A
  // rejection becomes an error status, and callers need no catch.
  async function whileBusy(text: string, work: () => Promise<Status>): Promise<void> {
    isBusy = true;
    say({ text });
    const outcome = await work().catch((error) => ({ text: errorMessage(error), isError: true }));
    isBusy = false;
    say(outcome);
  }

  async function reread(): Promise<void> {
    isReadCurrent = false;
    const read = await readDirectory(host, city);
    // Asked again after the wait, so a list read for the former account is not stored.
    if (!isCurrent()) throw new Error("Аккаунт или город изменился");
    directory = read;
    isReadCurrent = true;
    if (!owingPlanRefresh.has(scope)) return;
    // Without an onChange the debt counts as paid; only a plain false or a lost opener leaves it.
    // The throw skips the delete below, and mayWrite() stays false until a later reload succeeds.
    if ((await options.onChange?.()) === false || !isCurrent()) {
      throw new Error("Справочник сохранён, но список плана ещё не обновился. Нажмите «Обновить».");
    }
    owingPlanRefresh.delete(scope);
  }

  async function load(): Promise<void> {
    if (isBusy || !isCurrent()) return changed();
    await whileBusy("Загружаю точки города…", async () => {
      await reread();
      return pendingCommand(scope)
        ? { text: "Есть неподтверждённое изменение. Повтор проверит ту же команду без дубля." }
        : { text: "История выходов и расчёты не изменяются." };
    });
  }

  /** Answers whether the server has confirmed the command. */
  async function commit(body: SentCommand): Promise<boolean> {
    let isConfirmed = false;
    // Kept before sending, so a reload during the request still finds the exact body to repeat.
    keepPending(scope, body);
    await whileBusy("Сохраняю изменение…", async () => {
      const outcome = await sendCommand(host, body);
      // Any answer that settles the command forgets it. An unanswered one stays for repeat().
      if (outcome.kind !== "unanswered") keepPending(scope, undefined);
      if (isFailed(outcome)) {
        // Rights or revision have proved outdated, so writing waits for a new read.
        if (outcome.status === 403 || outcome.status === 409) isReadCurrent = false;
        return { text: outcome.message, isError: true };
      }
      isConfirmed = true;
      // Added before reread(), which refreshes the plan's list only for a scope found here. If
      // that fails, the change still counts as confirmed and the form closes.
      owingPlanRefresh.add(scope);
      return reread().then(
        () => ({ text: "Справочник сохранён. История выходов не переписана." }),
        () => ({ text: "Изменение сохранено, но обновить список не удалось. Нажмите «Обновить».", isError: true }),
      );
    });
    return isConfirmed;
  }

  async function change(wanted: PointChange, reason = ""): Promise<boolean> {
    if (!directory || !mayWrite()) {
      changed();
      return false;
    }
    // Browsers offer randomUUID only in a secure context. Without a key a repeat could not be
    // recognised, so nothing is sent.
    if (!crypto.randomUUID) {
      say({ text: "Браузер не поддерживает безопасный ключ команды. Обновите страницу через HTTPS.", isError: true });
      return false;
    }
    // The revision is that of the list on screen, so a change made elsewhere since then ends in a
    // conflict.
    const command: PointDirectoryCommand = {
      city,
      ...wanted,
      expectedRevision: directory.revision,
      commandKey: crypto.randomUUID(),
      reason: reason.trim() || "Управление справочником точек",
    };
    return commit(command);
  }

  async function repeat(): Promise<boolean> {
    const pending = pendingCommand(scope);
    // Asks manages() and not mayWrite(), which is false for as long as a command waits. The kept
    // body goes out unchanged, so the server can tell a repeat from a second change.
    if (pending && manages() && !isBusy) return commit(pending);
    changed();
    return false;
  }

  function view() {
    const hasPending = pendingCommand(scope) !== undefined;
    return { directory, status, isBusy, hasPending, isCurrent: isCurrent(), mayWrite: mayWrite() };
  }

  return { load, change, repeat, say, view };
}
