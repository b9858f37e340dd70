// The three ways of a write: straight to the server, as a new record through the outbox, or as a leased card's command.

import type { HiringCard, HiringEntity, HiringList } from "../../../contracts/hiring";
import type { HiringChange } from "../../../contracts/hiring-change";
import type { HiringAction, HiringOffline } from "../../../contracts/hiring-offline";
import type { Host } from "../../../contracts/host";
import { hiringApiErrorMessage } from "../../../lib/domain/hiring-refusal";
import { globals } from "../../../lib/globals";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { answerTo } from "../../../lib/screen/answer";
import { createCommand, type Write } from "../../../lib/screen/command";
import { isFailed, type Outcome, refusal } from "../../../lib/screen/outcome";
import { type AttributionCorrection, queuedAttribution } from "./fields";
import { replaceRefusedMarks } from "./refusals";

export interface Aftermath {
  changed(change: HiringChange): Promise<boolean>;
  reload(): Promise<boolean>;
}

type Body = Record<string, unknown>;

export const pathOf = (entity: HiringEntity, { id }: HiringCard) => `/api/${entity}s/${encodeURIComponent(id)}`;

/** A leased card never falls back to a direct write, not even when its lease has run out. */
export function isLeased(card: HiringCard): boolean {
  return Boolean(card._offlineCommandOperations && card.offlineCommandState);
}

export function correctionFields(card: HiringCard, correction: AttributionCorrection | undefined): Body {
  if (!correction) return {};
  return {
    ...queuedAttribution(correction),
    reason: correction.reason,
    revision: card.attribution.attributionRevision,
  };
}

async function offlineLayer(): Promise<HiringOffline> {
  const offline = await globals.hiringOffline?.();
  if (!offline) throw new Error("Раздел не загрузился. Проверь связь и повтори");
  return offline;
}

export function createRoads(host: Host, { changed, reload }: Aftermath) {
  const sender = createCommand(host, {
    failure: "Не удалось сохранить",
    keepAs: "tarkel-operations:hiring:pending-commands:v1",
  });

  async function send(write: Write): Promise<Outcome> {
    const outcome = await sender.send(write);
    return isFailed(outcome)
      ? { ...outcome, message: hiringApiErrorMessage(outcome.reply) || outcome.message }
      : outcome;
  }

  /** The lists show the result by the time it answers, and after a conflict the colleague's version. */
  async function direct(write: Write, card: HiringCard, action: string, resources: string[]): Promise<Outcome> {
    const outcome = await send(write);
    const change = { city: card.cityCode, resourceId: card.id, action, resources: [...resources, "candidates"] };
    if (outcome.kind === "accepted") await changed(change);
    else if (outcome.kind === "conflict") await reload();
    return outcome;
  }

  async function command(entity: HiringEntity, card: HiringCard, action: HiringAction, fields: Body): Promise<Outcome> {
    // Whoever corrects a text of the card has not marked it anew.
    const { status } = asRecord(card.offlineCommandState);
    const isMark = fields.name === undefined || (fields.status ?? status) !== status;
    if (isMark) await replaceRefusedMarks(entity, card.id);
    const enqueue = async (body: Body) => (await offlineLayer()).enqueueHiringCommand(entity, card, action, body);
    return sender.send({ path: pathOf(entity, card), body: fields, enqueue });
  }

  /** For a form, which closes only on what the server has taken while there is a network. */
  const answered = async (sent: Promise<Outcome>) => answerTo(host, await sent);

  /** Accepted at once only where the device cannot store it. */
  async function create(kind: HiringList, fields: Body, key: string): Promise<Outcome> {
    try {
      const stored = await (await offlineLayer()).enqueueCandidate(`/api/${kind}`, { ...fields, clientKey: key });
      if ("onlineReceipt" in stored) return { kind: "accepted", key, reply: stored.onlineReceipt };
      return { kind: "queued", key: asText(asRecord(stored.body).clientKey) };
    } catch (error) {
      return refusal(errorMessage(error, "Не удалось сохранить"));
    }
  }

  function correct(entity: HiringEntity, card: HiringCard, correction: AttributionCorrection): Promise<Outcome> {
    const body = {
      ...correction,
      ...correctionFields(card, correction),
      campaignDetail: correction.sourceDetail || correction.sourceCampaign,
      city: card.cityCode,
      attributionVersion: 1,
    };
    const write: Write = { path: `${pathOf(entity, card)}/attribution`, method: "PATCH", body };
    return direct(write, card, "attribution", [`${entity}s`]);
  }

  return { host, changed, reload, send, direct, command, answered, create, correct };
}

export type Roads = ReturnType<typeof createRoads>;
