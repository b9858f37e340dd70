// The steps of every write: rights, parse, repeat by key, revision, apply. Applying leaves the audit event, and that
// raises the live cursor.
import { callOf, type RequestCall } from "./call";
import { readProof } from "./files";
import { type Http, readBody } from "./http";
import { type Intent, intentOf, keepReply, knownReply } from "./idempotency";
import type { Operation } from "./offline/operation";
import { directTrace, runCommand } from "./offline/run-command";
import { type Access, demandCity, demandInUse, demandRightToWrite, type Found, type Located } from "./rights";
import { demandSession } from "./sessions";

export interface Write<Subject extends Found, Reply, Prepared = undefined> extends Access, Located<Subject> {
  /** The body's `client_key` names a row, not this write, so it is no key against repeats. */
  clientKeyNamesRow?: true;
  /** The write sets values, so a repeat changes nothing, and its body may still carry the key of the record's creation. */
  ignoresKey?: true;
  /** Allowed in an archived city, too: it pays what the city owes, or moves its people and things elsewhere. */
  settlesDebts?: true;
  /** The page sends it without being asked. A demo in which nothing else was written is made anew at the next start. */
  unasked?: true;
  /** What the reply to a repeated key says beside `dedup`. */
  onRepeat?: Partial<Reply>;
  /** The slow part, such as reading a file or comparing a password. It changes nothing; `apply` gets its result. */
  prepare?(call: RequestCall, found: Subject): Promise<Prepared>;
  /** Refuses a write that was made from an outdated view of the record. */
  guard?(call: RequestCall, found: NoInfer<Subject>): void;
  /** Reads its fields, refuses or changes, and answers. Synchronous, so that no other write comes between. */
  apply(call: RequestCall, found: Subject, prepared: Prepared): Reply;
  /** The offline commands that may arrive on this route. They pass the same `who`, `find`, `prepare` and `apply`. */
  offline?: Operation<Subject> | Operation<Subject>[];
}

/** A repeat is answered before its record is looked for: the first write may have deleted that. */
function admit<Subject extends Found>(
  call: RequestCall,
  declared: Access & Located<Subject> & { settlesDebts?: true },
  intent?: Intent,
) {
  demandSession(call.http);
  demandRightToWrite(call.account, declared);
  const known = intent && knownReply(call, intent);
  if (known) return { known: { ...known, dedup: true } };
  const found = declared.find(call);
  demandCity(call.account, found.city);
  if (!declared.settlesDebts) demandInUse(found.city);
  return { found };
}

export async function runWrite<Subject extends Found, Reply extends object, Prepared>(
  http: Http,
  declared: Write<Subject, Reply, Prepared>,
): Promise<object> {
  demandSession(http);
  const body = await readBody(http);
  const call = { ...callOf(http, body), proof: await readProof(body.proof) };
  const reply = await answerWrite(call, declared);
  if (!declared.unasked) call.world.intents += 1;
  return reply;
}

async function answerWrite<Subject extends Found, Reply extends object, Prepared>(
  call: RequestCall,
  declared: Write<Subject, Reply, Prepared>,
): Promise<object> {
  if (call.body.offlineProtocol !== undefined) return runCommand(call, declared);
  const intent = declared.ignoresKey ? undefined : intentOf(call, declared);

  let admitted = admit(call, declared, intent);
  let prepared: Prepared | undefined;
  if (declared.prepare && admitted.found) {
    prepared = await declared.prepare(call, admitted.found);
    // Meanwhile a right or the record may have gone, or a twin of this request got in.
    admitted = admit(call, declared, intent);
  }
  if (admitted.known) return { ...admitted.known, ...declared.onRepeat };

  declared.guard?.(call, admitted.found);
  // Without `prepare` the type is `undefined` too, which the checker cannot follow.
  const reply = declared.apply(call, admitted.found, prepared as Prepared);
  if (intent) {
    const direct = directTrace(call, declared, reply);
    keepReply(call, intent, { city: admitted.found.city, reply, ...(direct && { direct }) });
  }
  return reply;
}
