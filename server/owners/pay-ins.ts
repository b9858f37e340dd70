// Money handed to the owners. It changes no figure of the month itself, so a closed month takes it too.
import type { DirectorPartner } from "../../contracts/director";
import { asNumber } from "../../lib/parse";
import { ownersOf, type PayIn, payInsOf } from "../director/records";
import { readsDirectorBoard } from "../director/rights";
import { balancesIn, paidEver, paidTo, sharingOf } from "../director/settlement";
import { directorWrite } from "../director/writes";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { readChoice, readMonth, readText, readWhole } from "../ground/fields";
import { fileFacts, fileResponse, storeFile, type Upload } from "../ground/files";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { noCity } from "../ground/rights";
import { read } from "../ground/route";
import { utcTime, type World } from "../ground/world";
import { demandAsShown, demandMonthOfBooks, demandNotVoided, namedRecord, readReceipt, readVoiding } from "./rules";

/**
 * The trail needs the world beside the pay-in, because the partner's label is looked up there and
 * not kept in the record.
 */
type FoundPayIn = { world: World; payIn: PayIn };
type Entered = Pick<PayIn, "partner" | "month" | "amount">;

const namedPayIn = namedRecord(payInsOf);
const readComment = (value: unknown) => readText(value, "Комментарий", 500);

/** Who has left the split since is still owed what they earned in a closed month. */
function partnerOf(world: World, month: string, named: unknown): DirectorPartner | undefined {
  // The lists are searched in order, so a current partner's entry wins over a former one or the
  // month's own sharing when a key is in several. An unknown key gives undefined, which each
  // caller handles.
  const { partners, former = [] } = ownersOf(world);
  return [...partners, ...former, ...sharingOf(world, month)].find(({ key }) => key === named);
}

const trail = auditTrail<FoundPayIn>({
  entity: "dir_settlement",
  right: readsDirectorBoard,
  describe: ({ world, payIn }) => ({
    id: payIn.id,
    city: null,
    fields: {
      partner: partnerOf(world, payIn.month, payIn.partner)?.label ?? "",
      month: payIn.month,
      amountMinor: payIn.amount * 100,
      comment: payIn.comment,
      voided: Boolean(payIn.voided),
      receipt: payIn.receipt ? fileFacts(payIn.receipt) : null,
    },
    target: { route: "dir", recordLabel: payIn.comment },
  }),
});

/** As the page shows it: without what later months have paid of it. */
function leftOf(world: World, partner: string, month: string): number {
  // With a balance of 5000, of which later months have paid 2000, 3000 is left. A partner with no
  // entry for the month has 0 left.
  const entry = balancesIn(world, month).find(({ key }) => key === partner);
  return entry ? entry.balance - entry.paidLater : 0;
}

/**
 * The director agreed to a new total for the month. If somebody has paid since, the same money would go out twice. What is left of a
 * month is carried on, so it may also have been paid in another one: then there is no longer enough for this payment.
 */
function demandExpectedPaid({ world, input }: Call, { partner, month, amount }: Entered): void {
  // The two checks differ. A changed sum in this month always refuses, whichever way it moved.
  // More paid in total refuses only if this payment exceeds what is left: with 3000 left, 1000
  // passes and 4000 doesn't. An expected sum that wasn't sent defaults to the present one, and so
  // passes its check.
  const payIns = payInsOf(world);
  const { expectedPaid = paidTo(partner, month, payIns), expectedPaidEver = paidEver(partner, payIns) } = input;
  const isPaidHere = expectedPaid !== paidTo(partner, month, payIns);
  // Only a rise counts: a voided payment lowers the total, and then there is more left, not less.
  const isPaidElsewhere = asNumber(expectedPaidEver) < paidEver(partner, payIns);
  if (!isPaidHere && !(isPaidElsewhere && amount > leftOf(world, partner, month))) return;
  const refusal = "Этому партнёру уже записали другую выплату — проверь сумму и повтори";
  throw new Refusal(409, refusal, { code: "PAYOUTS_CHANGED" });
}

/** A payment has one receipt: the next one takes its place. The same file is the repeat of a lost answer. */
function demandSeenReceipt({ input }: Call, { receipt }: PayIn, { sha256 }: Upload): void {
  const { expectedReceipt: seen } = input;
  // Passes when the caller sent no expectation, when there is no receipt to replace, when the
  // receipt seen is still the one attached, or when the same file is sent again.
  if (seen === undefined || !receipt || seen === receipt.id || sha256 === receipt.sha256) return;
  throw new Refusal(409, "К этой выплате уже прикрепили другой чек. Сверь его, прежде чем заменить", {
    code: "RECEIPT_CHANGED",
  });
}

export const payInRoutes = [
  directorWrite("POST /api/dir-settlement", {
    find: noCity,
    // A payment is only ever added, never set as the month's total. All checks run before the
    // push, and demandExpectedPaid has to, as it would otherwise count this payment as somebody
    // else's.
    apply(call) {
      const { world, account, input } = call;
      readChoice(input.mode, "Вид выплаты", ["add"]);
      const month = readMonth(input.month);
      demandMonthOfBooks(world, month);
      const partner = partnerOf(world, month, input.partner)?.key;
      if (!partner) throw new Refusal(409, "Этого партнёра больше нет в дележе — обнови данные");
      const entered = {
        partner,
        month,
        amount: readWhole(input.paid, "Сумма", 1),
        comment: readComment(input.comment),
      };
      demandExpectedPaid(call, entered);
      // Pay-ins have numeric ids, unlike expenses; namedRecord compares ids as text and so finds
      // both.
      const payIn = { ...entered, id: Number(newId(world)), by: account.fullName, at: world.now(), changes: [] };
      payInsOf(world).push(payIn);
      trail.created(call, { world, payIn }, { action: "dir_settlement.set" });
      // Counted after the push, so the sum includes this payment and can serve as the next
      // expectedPaid.
      return { ok: true, auditId: payIn.id, paid: paidTo(partner, month, payInsOf(world)) };
    },
  }),
  directorWrite("POST /api/dir-settlement/edit", {
    find: namedPayIn,
    apply(call, { record }) {
      demandNotVoided(record);
      // Copied out first, because Object.assign overwrites the record and both the history and the
      // reply need the old values.
      const { amount: beforeAmount, comment: beforeComment } = record;
      const next = { amount: readWhole(call.input.amount, "Сумма"), comment: readComment(call.input.comment) };
      const shown = { amount: beforeAmount, comment: beforeComment };
      demandAsShown(call.input, shown, next, trail.lastChange(call, record.id));
      // The history grows only if the trail reports a change, so repeating a correction whose
      // answer was lost adds no second entry.
      if (
        trail.changed(call, { world: call.world, payIn: record }, { action: "dir_settlement.set" }, () =>
          Object.assign(record, next),
        )
      ) {
        const made = { by: call.account.fullName, at: utcTime(call.world.now()) };
        record.changes.push({
          ...made,
          beforeAmount,
          beforeComment,
          afterAmount: next.amount,
          afterComment: next.comment,
        });
      }
      return { ok: true, oldAmount: beforeAmount, newAmount: next.amount };
    },
  }),
  directorWrite("POST /api/dir-settlement/void", {
    find: namedPayIn,
    apply(call, { record }) {
      // A repeated voiding ends here and keeps the first one's author, time and reason.
      if (record.voided) return { ok: true, dedup: true };
      demandAsShown(call.input, { amount: record.amount });
      const voided = readVoiding(call);
      const note = { action: "dir_settlement.delete", reason: voided.reason } as const;
      // The record stays in the list with its mark, so nothing may count pay-ins without regard to
      // `voided`.
      trail.changed(call, { world: call.world, payIn: record }, note, () => Object.assign(record, { voided }));
      return { ok: true };
    },
  }),
  read("GET /api/dir-settlement-receipt", {
    who: readsDirectorBoard,
    find: namedPayIn,
    reply(_call, { record }) {
      // This read has no check for voiding, so the receipt of a voided payment can still be
      // opened.
      if (!record.receipt) throw new Refusal(404, "Файл не найден");
      return fileResponse(record.receipt);
    },
  }),
  directorWrite("POST /api/dir-settlement-receipt", {
    find: namedPayIn,
    prepare: readReceipt,
    apply(call, { record }, upload) {
      demandNotVoided(record);
      // Both checks come before storeFile, so a refused upload is never stored.
      demandSeenReceipt(call, record, upload);
      const receipt = storeFile(call.world, upload);
      trail.changed(call, { world: call.world, payIn: record }, { action: "dir_settlement.receipt" }, () =>
        Object.assign(record, { receipt }),
      );
      return { ok: true };
    },
  }),
];
