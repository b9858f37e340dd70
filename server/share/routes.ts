// Files from the phone's share sheet. They wait for their sender alone, who then chooses where they belong.
import type { SharedStagedReply } from "../../contracts/expense-files";
import { DAY_MS, HOUR_MS } from "../../lib/durations";
import { fileRecord } from "../expense-files/views";
import type { Call } from "../ground/call";
import type { DueWork } from "../ground/due-work";
import { fileResponse, type StoredFile, storeFile, uploadOf } from "../ground/files";
import { type Http, Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { isManagement, noCity } from "../ground/rights";
import { read, withoutSignIn, write } from "../ground/route";
import { admitSession } from "../ground/sessions";
import type { Account, World } from "../ground/world";

const LIFETIME_MS = DAY_MS;

/**
 * The key is the account object itself, not its id.
 */
const inboxesOf = worldRecords("share.inboxes", () => new Map<Account, StoredFile[]>());

function stagedFor(world: World, account: Account): StoredFile[] {
  // Age is checked at each reading, so a file disappears after exactly one day even if the hourly
  // job has not run yet.
  return (inboxesOf(world).get(account) ?? []).filter(({ storedAt }) => world.now() - storedAt < LIFETIME_MS);
}

/**
 * Searches the caller's own inbox only, so a colleague's file gives the same 404 as an unknown or
 * expired one.
 */
function stagedFile({ world, account, input }: Call): StoredFile {
  const file = stagedFor(world, account).find(({ id }) => id === input.id);
  if (!file) throw new Refusal(404, "Файл не найден");
  return file;
}

async function receive(http: Http): Promise<Response> {
  // This route is registered without the usual sign-in, so the session is admitted here, before
  // the account is read. Status 303 makes the browser follow with a GET.
  if (!admitSession(http)) return http.redirect("/login", 303);
  const { world, account } = http.var;
  // For somebody who can attach a file nowhere the app simply opens.
  if (isManagement(account) && !account.rights.read_only_admin && !account.rights.mustChangePassword) {
    // A body that cannot be parsed counts as an empty form, and the sender still lands in the app.
    const form = await http.req.parseBody({ all: true }).catch(() => ({}));
    // Field names do not matter. A repeated field arrives as an array, hence flat(); text values
    // and empty files are dropped.
    const files = Object.values(form)
      .flat()
      .filter((value): value is File => value instanceof File && value.size > 0);
    // All uploads must be ready before the first one is stored, so if one fails, none reaches the
    // inbox.
    const stored = (await Promise.all(files.map(uploadOf))).map((upload) => storeFile(world, upload));
    // The inbox is read after the waiting is over, so files that another request has added
    // meanwhile are kept.
    inboxesOf(world).set(account, [...stagedFor(world, account), ...stored]);
  }
  return http.redirect("/?shared=1", 303);
}

export const routes = [
  withoutSignIn("POST /share-receiver", receive),
  read("GET /api/share/staged", {
    who: isManagement,
    find: noCity,
    reply: ({ world, account }): SharedStagedReply => ({ ok: true, items: stagedFor(world, account).map(fileRecord) }),
  }),
  read("GET /api/share/staged/:id", {
    who: isManagement,
    find: noCity,
    reply: (call) => fileResponse(stagedFile(call)),
  }),
  write("DELETE /api/share/staged/:id", {
    who: isManagement,
    find: noCity,
    apply(call) {
      const { world, account } = call;
      // Throws the 404 before anything changes. The filter below then compares objects, which
      // works because stagedFor hands out the stored objects themselves.
      const deleted = stagedFile(call);
      inboxesOf(world).set(
        account,
        stagedFor(world, account).filter((file) => file !== deleted),
      );
      return { ok: true };
    },
  }),
];

export const dueWork: DueWork[] = [
  {
    name: "forget shared files",
    everyMs: HOUR_MS,
    // Frees what stagedFor already hides. Setting a key that exists adds no entry, so the loop
    // over the keys ends.
    run({ world }) {
      for (const account of inboxesOf(world).keys()) inboxesOf(world).set(account, stagedFor(world, account));
    },
  },
];
