// The provider is simulated: nothing leaves the server, and a message goes from state to state by the world's clock.
import { smsSegments } from "../../lib/domain/sms-text";
import type { DueWork } from "../ground/due-work";
import { raiseCursor } from "../ground/live-cursor";
import { notify } from "../ground/notifications";
import { isAdministrator, isApprover, keepByName, type Right } from "../ground/rights";
import type { Author, World } from "../ground/world";
import { interviewsOf } from "../hiring/records";
import { dueKinds, meetingOf, queueFor, takesSms } from "./interview-messages";
import { isAutomaticIn, isWaiting, type Message, messagesOf, networkOf, providerOf, senderOf } from "./records";

/**
 * Both delays count from queuedAt and not from one another. When the clock leaps ten seconds, one
 * run takes a queued message through sent to delivered.
 */
const SENT_AFTER_MS = 3000;
const DELIVERED_AFTER_MS = 8000;
const SEGMENT_PRICE_RUB = 4;
export const NOT_CONNECTED = "Сначала сохрани API-токен и имя отправителя";

export function providerWarning(world: World): string {
  return providerOf(world).balance < networkOf(world).lowBalanceRub ? "Баланс МТС ниже порога — пополни счёт" : "";
}

/** Consent can be withdrawn, a meeting moved and the emergency switch thrown while a message waits. */
function isStillWanted({ city, kind, interviewId, meeting }: Message): boolean {
  if (kind === "test") return true;
  const record = interviewsOf(city).find(({ id }) => id === interviewId);
  if (!record || !takesSms(record) || meetingOf(record) !== meeting) return false;
  // A message asked for by hand outlives the automation being switched off, while a waiting
  // confirmation or reminder is cancelled by it.
  return kind === "manual" || isAutomaticIn(city);
}

const paysForSms: Right = (account) => isAdministrator(account) && isApprover(account);
keepByName(paysForSms);

function alertOwner(author: Author, problem: string): void {
  if (!problem || !networkOf(author.world).notifyOwner) return;
  // The key joins the day and the problem's text, so the same problem has one key all day and
  // another the next.
  notify(author, {
    kind: "hiring_sms_problem",
    values: { problem },
    city: null,
    route: "settings",
    audience: paysForSms,
    key: `sms ${new Date(author.world.now()).toDateString()} ${problem}`,
  });
}

function send(author: Author, message: Message): void {
  const { world } = author;
  const provider = providerOf(world);
  // The price goes by segments: two of them cost 8 roubles. A balance equal to the price is still
  // enough.
  const price = smsSegments(message.text) * SEGMENT_PRICE_RUB;
  if (!senderOf(world)) message.error = NOT_CONNECTED;
  else if (provider.balance < price) message.error = "На счёте МТС не хватает денег";
  else provider.balance -= price;
  message.state = message.error ? "failed" : "sent";
  // The balance is judged after the charge, so the message that crosses the threshold raises the
  // alert itself: from 300 to 296 with a threshold of 300.
  alertOwner(author, message.error || providerWarning(world));
}

function advance(author: Author, message: Message): void {
  const age = author.world.now() - message.queuedAt;
  // This has to come before the sending, or a message whose consent was withdrawn while it waited
  // would be paid for and sent in this same run.
  if (isWaiting(message) && !isStillWanted(message)) message.state = "cancelled";
  if (isWaiting(message) && age >= SENT_AFTER_MS) send(author, message);
  if (message.state !== "sent" || age < DELIVERED_AFTER_MS) return;
  message.state = "delivered";
  // The sender was stamped at queueing. If the name or token has changed since, this value differs
  // from senderOf, and the new sender still counts as untested.
  if (message.kind === "test") providerOf(author.world).tested = message.sender;
}

export const candidateMessages: DueWork = {
  name: "candidate SMS",
  everyMs: 1000,
  run(author) {
    const { world } = author;
    for (const message of messagesOf(world)) {
      const before = message.state;
      advance(author, message);
      if (message.state !== before) raiseCursor(world, message.city);
    }
    // Going second lets a test delivered in the loop above open the automation at once. A moved
    // meeting, too, has its old message cancelled there and its new one queued here.
    for (const city of world.cities.filter(isAutomaticIn)) {
      for (const record of interviewsOf(city)) {
        const kinds = dueKinds({ city, record });
        for (const kind of kinds) queueFor({ city, record }, kind);
        if (kinds.length > 0) raiseCursor(world, city);
      }
    }
  },
};
