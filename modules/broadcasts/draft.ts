// A message as it is being written, and whom it would reach.

import type { BroadcastChannel, BroadcastRequest, BroadcastScope, BroadcastTarget } from "../../contracts/broadcasts";
import type { CityRecord } from "../../contracts/city";
import type { WriteBody } from "../../contracts/outbox";
import { citiesText } from "../../lib/domain/counts";
import { asRecord, asText } from "../../lib/parse";
import { pluralize } from "../../lib/text";

/**
 * The fields keep what the writer has set even where the mode or scope makes no use of it;
 * channelsOf and requestOf decide what counts. A personal draft with vk and pin set still goes by
 * Telegram alone, unpinned.
 */
export interface BroadcastDraft {
  text: string;
  mode: BroadcastRequest["mode"];
  scope: BroadcastScope["kind"];
  cities: ReadonlySet<string>;
  /** In the order in which they were picked. */
  people: ReadonlyMap<string, BroadcastTarget>;
  telegram: boolean;
  vk: boolean;
  pin: boolean;
  mentionAll: boolean;
  media?: File;
}

export const CHANNEL_NAMES: Record<BroadcastChannel, string> = { telegram: "Telegram", vk: "VK" };

/**
 * Personal messages go by Telegram whatever the two switches say. For chats the order is fixed,
 * Telegram before VK, and the list is empty when both are off, which chatReach turns into a
 * refusal to send.
 */
export function channelsOf({ mode, telegram, vk }: BroadcastDraft): BroadcastChannel[] {
  if (mode === "personal") return ["telegram"];
  return [telegram && "telegram", vk && "vk"].filter((channel) => channel !== false) as BroadcastChannel[];
}

export const channelNames = (channels: readonly BroadcastChannel[]) =>
  channels.map((channel) => CHANNEL_NAMES[channel]).join(" + ");

function selectedTargets(draft: BroadcastDraft, targets: readonly BroadcastTarget[]): BroadcastTarget[] {
  if (draft.scope === "people") return [...draft.people.values()];
  return draft.scope === "cities" ? targets.filter(({ city }) => draft.cities.has(city)) : [...targets];
}

/**
 * The order is that of the given list, and a chosen code missing from that list is left out. With
 * any scope but cities the whole list counts.
 */
export function selectedCities(draft: BroadcastDraft, cities: readonly CityRecord[]): string[] {
  const codes = cities.map(({ code }) => code);
  return draft.scope === "cities" ? codes.filter((code) => draft.cities.has(code)) : codes;
}

interface Reach {
  text: string;
  /** People in personal mode, cities otherwise. */
  count: number;
  /** Those whom no personal message can reach. */
  unreachable: number;
  canSend: boolean;
}

/**
 * Cities are checked before channels, so with neither chosen the writer is asked for cities first.
 * Three cities over two channels make 3 × 2 = 6 deliveries.
 */
function chatReach(draft: BroadcastDraft, cities: readonly CityRecord[]): Reach {
  const count = selectedCities(draft, cities).length;
  const channels = channelsOf(draft);
  const cannot = (text: string) => ({ text, count, unreachable: 0, canSend: false });
  if (!count) return cannot("Выбери города");
  if (!channels.length) return cannot("Выбери хотя бы один канал");
  const deliveries = count * channels.length;
  const text = `${citiesText(count)} · ${channelNames(channels)} · ${deliveries} ${pluralize(deliveries, "доставка", "доставки", "доставок")}`;
  return { text, count, unreachable: 0, canSend: draft.text.trim() !== "" };
}

/**
 * Undefined targets mean that the list has not been read, while an empty list gives a count of 0.
 * Chats return before that check, since they need cities and channels but no recipients.
 */
export function reachOf(
  draft: BroadcastDraft,
  targets: readonly BroadcastTarget[] | undefined,
  cities: readonly CityRecord[],
): Reach {
  if (draft.mode === "workchats") return chatReach(draft, cities);
  const cannot = (text: string) => ({ text, count: 0, unreachable: 0, canSend: false });
  if (!targets) return cannot("Загружаю получателей…");
  if (draft.scope === "cities" && !draft.cities.size) return cannot("Выбери города");
  if (draft.scope === "people" && !draft.people.size) return cannot("Добавь получателей");
  const selected = selectedTargets(draft, targets);
  // A target without tg is unreachable: with two selected and one of them with tg, count is 1 and
  // unreachable is 2 - 1 = 1.
  const count = selected.filter(({ tg }) => tg).length;
  const text = `Получат: ${count} ${pluralize(count, "человек", "человека", "человек")}`;
  return { text, count, unreachable: selected.length - count, canSend: count > 0 && draft.text.trim() !== "" };
}

/** A message that was not taken, as it was written. Whoever has left since is no longer among the people. */
export function draftOf(body: WriteBody, targets: readonly BroadcastTarget[]): BroadcastDraft {
  const { text, mode, scope, channels, options, name, storedFile } = body as WriteBody & Partial<BroadcastRequest>;
  const { cities, employee_ids: ids } = asRecord(scope);
  const { file } = asRecord(storedFile);
  const isChosen = ({ id }: BroadcastTarget) => Array.isArray(ids) && ids.includes(id);
  // A personal body lists Telegram alone and so tells nothing about the VK switch, which comes
  // back on. For chats VK is on if the body names it.
  return {
    text: text ?? "",
    mode: mode ?? "personal",
    scope: scope?.kind ?? "all",
    cities: new Set(Array.isArray(cities) ? cities : []),
    people: new Map(targets.filter(isChosen).map((target) => [target.id, target])),
    telegram: channels?.includes("telegram") ?? true,
    vk: mode !== "workchats" || channels?.includes("vk") === true,
    pin: options?.pin === true,
    mentionAll: options?.mention_all === true,
    ...(file instanceof Blob && { media: new File([file], asText(name), { type: file.type }) }),
  };
}

/**
 * The picture is not part of the result; deliver adds it as a file or as a mediaId. Outside chats
 * pin and mention_all are false whatever the draft holds.
 */
export function requestOf(draft: BroadcastDraft): BroadcastRequest {
  const isForChats = draft.mode === "workchats";
  const scope: BroadcastScope =
    draft.scope === "all"
      ? { kind: "all" }
      : draft.scope === "cities"
        ? { kind: "cities", cities: [...draft.cities] }
        : { kind: "people", employee_ids: [...draft.people.keys()] };
  const options = { pin: isForChats && draft.pin, mention_all: isForChats && draft.mentionAll };
  return { text: draft.text.trim(), scope, mode: draft.mode, channels: channelsOf(draft), options };
}
