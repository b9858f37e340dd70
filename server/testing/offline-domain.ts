// For tests of the offline mechanism: a small domain with an operation of every kind, on the catalogue's own routes.
// Stays Russian: no person ever sees these texts.
import { asRecords, asText } from "../../lib/parse";
import type { Domain } from "../domains";
import type { Call } from "../ground/call";
import { readText } from "../ground/fields";
import { leaseOf, taskLeaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import {
  digestOf,
  documentReceipt,
  newTasksReceipt,
  replyAsReceipt,
  scopedReceipt,
  taskFileReceipt,
  taskReceipt,
} from "../ground/offline/receipts";
import { newId, recordById } from "../ground/records";
import { cityByCode, isManagement, namedCity, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";

/**
 * Builds an in-memory domain whose state lives inside one call of `createOfflineDomain`, so each
 * call starts afresh. A write route pairs a `find`, which locates what is touched, with an
 * `offline` description (entity key, baseline, conflict code) and an `apply` that makes the
 * change. Many of the reads hand out a lease, and some also give the current baseline in the form
 * the matching write computes. Every `apply` reports through `done`, so `applied` shows what ran
 * and in what order. The live state is returned beside the routes for a test to inspect or change.
 */
interface Item {
  id: number;
  text: string;
  files: unknown[];
}

type Located = { city: City; record: Item };

const HOME = "severogorsk";
const who = isManagement;

/**
 * Leaves `files` out, so a change of files alone does not move the baseline. The lists send this
 * same shape as `_offlineCurrent`.
 */
const baselineOf = ({ id, text }: Item) => ({ id, text });

/** Post 7 and task 7 share their id on purpose. */
export function createOfflineDomain() {
  const posts: Item[] = [{ id: 7, text: "первый", files: [] }];
  const tasks: Item[] = [{ id: 7, text: "задача", files: [] }];
  const notes = new Map<unknown, string>();
  // `payouts` is both a counter and the id of the latest payout; `revision` grows with each
  // password change. The finance and credential baselines are read from here.
  const ledger = { payouts: 0, password: "", revision: 0 };
  /** Every application, in order. */
  const applied: string[] = [];

  // Binds a list first, so that the result can serve directly as a route's `find`. In a city other
  // than HOME the lookup gets an empty list.
  const inHome =
    (items: Item[]) =>
    (call: Call): Located =>
      recordById(call, ({ code }) => (code === HOME ? items : []), "Запись не найдена");
  // Post 7 and task 7 both get the key "7", so the key alone does not tell them apart; the
  // operation names do.
  const entity: Entity<Located> = {
    entityKey: ({ record }) => String(record.id),
    baseline: ({ record }) => baselineOf(record),
    conflictCode: "ITEM_CONFLICT",
  };
  const task: Entity<Located> = {
    ...entity,
    // A digest of the text alone: new files leave a task's baseline as it was.
    baseline: ({ record }) => digestOf(record.text),
    conflictCode: "TASK_CONFLICT",
  };
  // A creation has no earlier record to compare with, hence the null baseline. The pattern accepts
  // a key with at least one character, as the id is not known beforehand.
  const creation = { entityKey: () => /./, baseline: null, conflictCode: "ITEM_CONFLICT" };
  // The counter is shared by all cities, so a payout in one city moves the baseline of the others
  // too.
  const financeBaseline = ({ code }: City) => ({ kind: "payroll", city: code, payouts: ledger.payouts });
  const credentialBaseline = () => ({ kind: "credential", revision: ledger.revision });

  // Call it after the change is made, since the label goes into `applied` at once and `members`
  // are evaluated before the call.
  function done<Members extends object>(what: string, members: Members) {
    applied.push(what);
    return { ok: true, ...members } as const;
  }

  const listOf = (path: `/${string}`, items: Item[]) =>
    read(`GET ${path}`, {
      who,
      find: namedCity,
      reply: (call, { city }) => ({
        ok: true,
        items: items.map((item) => ({ ...item, _offlineCurrent: baselineOf(item) })),
        offlineOperations: leaseOf(call, city),
        offlineTask: taskLeaseOf(call),
      }),
    });

  // Serves posts and tasks alike with the plain `entity`, so a task's deletion is compared by id
  // and text, not by the digest that `task` uses.
  const removal = (items: Item[], name: string) => ({
    who,
    find: inHome(items),
    offline: { ...entity, name },
    apply(_call: Call, { record }: Located) {
      // `indexOf` compares by identity, so `record` has to be the object held in `items`. A copy
      // would give -1, and `splice` would then remove the last item.
      items.splice(items.indexOf(record), 1);
      return done(name, {});
    },
  });

  const routes = [
    listOf("/api/posts", posts),
    listOf("/api/tasks", tasks),
    read("GET /api/posts/:id", {
      who,
      find: inHome(posts),
      reply: (call, { city }) => ({ ok: true, offlineOperations: leaseOf(call, city) }),
    }),
    write("POST /api/posts", {
      who,
      find: inHome(posts),
      offline: { ...entity, name: "posts.upsert" },
      // Changes the record in place, so the returned `posts` shows it too. The label is the new
      // text itself, which tells a test which of several edits landed.
      apply({ input }, { record }) {
        Object.assign(record, { text: readText(input.text, "Текст", 20), files: input.photos ?? [] });
        return done(record.text, { id: record.id });
      },
    }),
    write("POST /api/posts/:id/delete", removal(posts, "posts.delete")),
    write("DELETE /api/tasks/:id", removal(tasks, "task.delete")),

    write("POST /api/tasks/photo", {
      who,
      // The upload names its task in `taskId`, while the lookup goes by `id`, so it gets a copy of
      // the call with the input rewritten.
      find: (call) => inHome(tasks)({ ...call, input: { id: call.input.taskId } }),
      offline: { ...task, name: "task.upload", protocol: 2, receipt: taskFileReceipt },
      // Only an id is handed out; the task stays untouched, so an upload does not outdate the
      // baseline of a submit that follows it.
      apply: ({ world }) => done("upload", { id: newId(world) }),
    }),
    write("POST /api/tasks/:id/action", {
      who,
      find: inHome(tasks),
      offline: {
        ...task,
        name: "task.submit",
        protocol: 2,
        // The route takes other actions as well; this description covers only a submit.
        when: ({ action }) => action === "submit",
        receipt: taskReceipt,
      },
      apply({ input }, { record }) {
        Object.assign(record, { text: asText(input.comment), files: input.photo_ids ?? [] });
        // The digest is taken after the assignment, so the client gets the baseline that its next
        // operation must match.
        return done("submit", { task: { ...record, offlineProtocol: 2, offlineBaseline: digestOf(record.text) } });
      },
    }),
    write("POST /api/tasks", {
      who,
      find: noCity,
      offline: { ...creation, name: "task.create-files", receipt: newTasksReceipt },
      // Adds nothing to `tasks`. The label carries the number of files: two files give "task with
      // 2".
      apply: ({ input }) => done(`task with ${asRecords(input.files).length}`, { ids: [8] }),
    }),
    write("POST /api/documents", {
      who,
      find: namedCity,
      offline: { ...creation, name: "document.upload", protocol: 1, receipt: documentReceipt },
      apply: ({ input }) => done("document", { id: "d".repeat(32), size: input.sizeBytes }),
    }),

    read("GET /api/summary-notes", {
      who,
      find: namedCity,
      reply: (_call, { city }) => ({
        ok: true,
        city: city.code,
        offlineWriteProtocol: 1,
        notes: Object.fromEntries(notes),
      }),
    }),
    write("POST /api/summary-notes", {
      who,
      find: namedCity,
      offline: {
        name: "summary.note",
        protocol: 1,
        // `find` yields only a city here, so the key comes from the input: one entity for each
        // date.
        entityKey: (_found, { input }) => asText(input.date),
        // Null means that the date has no note. An emptied note stays "", because `??` replaces
        // only null and undefined.
        baseline: (_found, { input }) => notes.get(input.date) ?? null,
        conflictCode: "NOTE_CONFLICT",
        conflictDetails: (currentNote, { note }) => ({ currentNote, requestedNote: note }),
        receipt: replyAsReceipt,
      },
      apply({ input }) {
        // The note is stored trimmed and the reply reads it back from the map, so " ok " is
        // answered as "ok".
        notes.set(input.date, asText(input.note).trim());
        return done("note", { date: input.date, note: notes.get(input.date) });
      },
    }),
    read("GET /api/leads", { who, find: namedCity, reply: () => ({ ok: true, offlineEditProtocol: 2, leads: [] }) }),
    write("POST /api/leads/:id/status", {
      who,
      find: namedCity,
      offline: { ...creation, name: "lead.status", protocol: 2, receipt: scopedReceipt(() => ({ entityId: 5 })) },
      apply: () => done("lead", { lead: { id: 5 } }),
    }),

    read("GET /api/finance/offline-context", {
      who,
      find: namedCity,
      // Key and baseline must stay equal to those of the payout route below; the key's template is
      // written out in both.
      reply: (call, { city }) => ({
        ok: true,
        current: financeBaseline(city),
        entityKey: `finance:payroll:${city.code}`,
        offlineOperations: leaseOf(call, city),
      }),
    }),
    write("POST /api/payroll/payout", {
      who,
      find: ({ world, input }) => ({ city: cityByCode(world, input.city) }),
      offline: {
        name: "payroll.payout",
        entityKey: ({ city }) => `finance:payroll:${city.code}`,
        baseline: ({ city }) => financeBaseline(city),
        conflictCode: "FINANCE_CONFLICT",
      },
      // The increment comes first: the first payout gets id 1, and the baseline then shows
      // `payouts: 1`.
      apply: () => done("payout", { id: ++ledger.payouts }),
    }),
    read("GET /api/security/offline-context", {
      who,
      find: noCity,
      // Tied to no city, so the lease is asked for "personal". The entity key repeats the one in
      // the password route.
      reply: (call) => ({
        ok: true,
        current: credentialBaseline(),
        entityKey: "security:credential:self",
        credentialStatus: {
          canChange: true,
          canChangeLogin: true,
          requiresCurrentPassword: true,
          login: call.account.login,
          userId: call.account.id,
        },
        offlineOperations: leaseOf(call, "personal"),
      }),
    }),
    write("POST /api/me/password", {
      who,
      find: noCity,
      offline: {
        name: "security.password",
        entityKey: () => "security:credential:self",
        baseline: credentialBaseline,
        conflictCode: "SECURITY_CONFLICT",
      },
      apply({ input }) {
        // The revision rises even when the same password is set again, so any earlier credential
        // baseline is outdated. The account itself is not changed.
        Object.assign(ledger, { password: asText(input.password), revision: ledger.revision + 1 });
        return done("password", {});
      },
    }),
  ];

  // These are the live objects: changing `tasks[0].text` in a test moves the baseline that the
  // routes compute next.
  return { extra: { routes } satisfies Domain, posts, tasks, notes, ledger, applied };
}
