// What the network charges for a working day that was not closed in time. The seeded cases were made by the first rule.
import type { UnclosedPenaltyConfig } from "../../contracts/approvals";
import { formatAmount } from "../../lib/domain/money";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandUnmoved, isClockTime, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { managesUsers } from "../ground/rights";
import type { Author, World } from "../ground/world";

export const FIRST_RULE: UnclosedPenaltyConfig = {
  enabled: false,
  amountRub: 500,
  incrementRub: 250,
  maxRub: 1000,
  time: "09:00",
};

/** The third day is the last on which a case grows. */
export const LAST_STAGE = 3;

interface Rule {
  config: UnclosedPenaltyConfig;
  /** Absent while it is off. Days that had ended before are never charged. */
  switchedOnAt?: number;
}

export const ruleOf = worldRecords("penalties.rule", (): Rule => ({ config: FIRST_RULE }));

/** In roubles, for a day that is so many days overdue. */
export function penaltyAt(stage: number, { amountRub, incrementRub, maxRub }: UnclosedPenaltyConfig): number {
  return Math.min(maxRub, amountRub + (stage - 1) * incrementRub);
}

const trail = auditTrail<World>({
  entity: "penalty_rule",
  right: managesUsers,
  describe(world) {
    const { enabled, amountRub, incrementRub, maxRub, time } = ruleOf(world).config;
    const money = { amountMinor: amountRub * 100, incrementMinor: incrementRub * 100, capMinor: maxRub * 100 };
    return { id: "network", city: null, fields: { enabled, ...money, checkTime: time }, target: { route: "settings" } };
  },
});

function readRule(body: Body): UnclosedPenaltyConfig {
  const { enabled, time } = body;
  if (typeof enabled !== "boolean") throw new Refusal(400, "Не указано, включён ли штраф");
  const maxRub = readWhole(body.maxRub, "Лимит штрафа");
  const amountRub = readWhole(body.amountRub, "Первый день");
  if (amountRub > maxRub) {
    throw new Refusal(422, `Первый штраф не может быть больше лимита ${formatAmount(maxRub, "RUB", "ru-RU")}`);
  }
  if (typeof time !== "string" || !isClockTime(time)) {
    throw new Refusal(422, "Укажи время от 00:00 до 23:59");
  }
  return { enabled, amountRub, incrementRub: readWhole(body.incrementRub, "Рост штрафа"), maxRub, time };
}

export function demandKnownRule(call: Call): void {
  const { input } = call;
  const { config } = ruleOf(call.world);
  demandUnmoved(input, config, readRule(input), { config }, trail.lastChange(call, "network"));
}

export function changeRule(author: Author, body: Body): UnclosedPenaltyConfig {
  const { world } = author;
  const [rule, config] = [ruleOf(world), readRule(body)];
  trail.changed(author, world, { action: "penalty_rule.update" }, () => {
    rule.config = config;
    rule.switchedOnAt = config.enabled ? (rule.switchedOnAt ?? world.now()) : undefined;
  });
  return config;
}
