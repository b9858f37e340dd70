/*
 * The table ties the addresses of the audit log, the integrity centre and the reviews to the code
 * that answers them. Each entry names who may call it and how its record is found, and the writes
 * hand that record to `apply`. All four writes spread `reviewEntity`, so undo and the three
 * decisions share one key, baseline and conflict code and differ offline by name alone.
 */
import type { AuditUndoReply } from "../../contracts/history";
import type { Call } from "../ground/call";
import { fileResponse, readProof } from "../ground/files";
import { isManagement, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { centreReply } from "./centre";
import { feedReply } from "./feed";
import {
  eventById,
  namedReview,
  proofById,
  type ReviewedEvent,
  reopen,
  resolve,
  reviewEntity,
  reviewedEvent,
  submit,
} from "./reviews";
import { decidesCases, seesCentre, submitsReviews } from "./rights";
import { undo } from "./undo";

/**
 * Undo names its event by `auditId`, while the decisions take a `targetKey` that may also be a
 * case.
 */
const namedEvent = (call: Call) => reviewedEvent(call.world, eventById(call, call.input.auditId));

export const routes = [
  read("GET /api/audit", { who: isManagement, find: noCity, reply: feedReply }),
  read("GET /api/integrity-center", { who: seesCentre, find: noCity, reply: centreReply }),
  read("GET /api/audit-review/files/:id", {
    who: isManagement,
    find: noCity,
    // Being management is not enough here: `proofById` also checks the event or case that the file
    // belongs to.
    reply: (call) => fileResponse(proofById(call)),
  }),
  write<ReviewedEvent, AuditUndoReply>("POST /api/audit/undo", {
    who: decidesCases,
    find: namedEvent,
    offline: { ...reviewEntity, name: "audit.undo" },
    apply: (call, { event }) => undo(call, event),
  }),
  write("POST /api/audit-review/submit", {
    who: submitsReviews,
    find: namedReview,
    prepare: ({ input }) => readProof(input.file),
    offline: { ...reviewEntity, name: "audit.review.submit" },
    apply: submit,
  }),
  write("POST /api/audit-review/resolve", {
    who: decidesCases,
    find: namedReview,
    prepare: ({ input }) => readProof(input.file),
    offline: { ...reviewEntity, name: "audit.review.resolve" },
    apply: resolve,
  }),
  write("POST /api/audit-review/reopen", {
    who: decidesCases,
    find: namedReview,
    offline: { ...reviewEntity, name: "audit.review.reopen" },
    apply: reopen,
  }),
];
