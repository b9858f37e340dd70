// What the two forms' controls do to their drafts.
import type { DuelSideKind, StakeMode } from "../../../contracts/arena";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { asNumber } from "../../../lib/parse";
import { type Actions, bindActions } from "../../../lib/screen/actions";
import type { Field } from "../../../lib/screen/form-fields";
import { readMoney } from "../../../lib/screen/money-field";
import type { Arena } from "../context";
import {
  type CommonDraft,
  LONGEST_COMMENT,
  normalizeDuelStakeValue,
  readCityDraft,
  readPhotoDraft,
  stakeOf,
  withCities,
  withPhotographers,
  withStake,
} from "./drafts";
import type { Editor } from "./editor";

/**
 * Whatever is not recognised falls back to a fixed sum, and the two helpers below fall back to the
 * day and the pair in the same way.
 */
const stakeModeOf = (value: unknown): StakeMode => (value === "percentage" ? value : "fixed");
const windowOf = (value: string) => (value === "timed" ? value : "day");
const formatOf = (value: string): CommonDraft["format"] => (value === "group" ? value : "pair");
/**
 * Rounds but does not bound: 5 minutes stays 5 in the draft, although a stored draft with 5 would
 * be read back as 15.
 */
const wholeOf = (field: Field) => Math.round(asNumber(field.value));
const commentOf = (field: Field) => field.value.trim().slice(0, LONGEST_COMMENT);
const isTicked = (field: Field) => field.matches(":checked");
/**
 * A new key goes to the end, so the first two places keep their people. With the list already
 * full, the newcomer is the one that the later cut removes.
 */
const toggled = (keys: readonly string[], key: string, isOn: boolean) =>
  isOn ? [...keys, key] : keys.filter((each) => each !== key);

/** By field, while somebody types in it: its stake from before, and what is wrong with the text. */
const typings = new WeakMap<Field, { before: number; problem: string }>();

/**
 * A stake is taken as it is typed, and is brought within its bounds only when the field is left. A text that is no sum
 * brings back the stake from before. The field may show that already when the page hears that it was left.
 */
function typeStake(
  { host }: Arena,
  { edit, composition }: Editor,
  kind: DuelSideKind,
  field: Field,
  event: Event,
): void {
  // Taken before any edit below, because the stake in it is what a failed text has to bring back.
  const draft = composition()[kind];
  const { stakeMode } = draft;
  const typed = readMoney(field.value.replace("%", ""));
  const [amount, problem] = "amount" in typed ? [typed.amount, ""] : [Number.NaN, typed.problem];
  // Set at the first keystroke and kept until the field is left. From a stake of 500, typing 7, 75
  // and then a text that is no sum gives drafts of 7, 75 and 500 again, not 75.
  const typing = typings.get(field) ?? { before: stakeOf(draft), problem: "" };
  // While typing goes on the amount is stored unbounded. Bounding at once would alter a number
  // that is still half written.
  if (event.type !== "change") {
    typings.set(field, { ...typing, problem });
    edit(kind, withStake(stakeMode, problem ? typing.before : amount));
    return;
  }
  // Forgotten here so that the next visit to the field starts from the stake settled now. The
  // local copy still serves the lines below.
  typings.delete(field);
  // An unreadable text arrives as NaN and falls back to the earlier stake; a readable one is
  // bounded, so a fixed 2000000 becomes 1000000.
  edit(kind, withStake(stakeMode, normalizeDuelStakeValue(stakeMode, amount, typing.before)));
  showDrawnValue(field);
  // The problem remembered from the last keystroke is needed when the field already shows the
  // restored stake: its text then reads well, and the person would not learn why it changed.
  if (problem || typing.problem) host.toast(problem || typing.problem, "error");
}

function photoControls(editor: Editor, arena: Arena): Actions {
  const edit = editor.edit<"photo">;
  // Read anew through the composition on each use, so a change builds on the people as shown,
  // without those who are no longer offered.
  const draft = () => editor.composition().photo;
  // Ticking belongs to the group list, hence the format. The first two places are rebuilt from the
  // resulting list, so removing A from A, B, C leaves B and C named.
  const tick = (id: string, isOn: boolean) =>
    edit("photo", { format: "group", ...withPhotographers(toggled(draft().participantEmployeeIds, id, isOn)) });

  // The two modes offer different lists, so the people are cleared, and the start and end go too,
  // since a duel across cities has only a length. The candidates are fetched again when the mode
  // is switched on, not when it is switched off.
  function switchCrossCity(crossCity: boolean): unknown {
    if (!editor.composition().mayCrossCities) return undefined;
    edit("photo", { crossCity, ...withPhotographers([]), startLocal: "", endLocal: "" });
    return crossCity && arena.reads.reloadOne("candidates");
  }

  function setFormat(format: CommonDraft["format"]): void {
    // Going to a pair must also shorten the list. With three people left in it, the composition
    // would turn the format straight back to a group. Going to a group needs no such step, as the
    // list already holds the pair.
    edit("photo", { format, ...(format === "pair" && withPhotographers([draft().first, draft().second])) });
  }

  // Bound to both input and change, so leaving a field reports its value a second time. The stake
  // handler tells the two apart by the event type.
  const typing: Actions["input"] = {
    "duel-stake": (_, field, event) => typeStake(arena, editor, "photo", field, event),
    "duel-duration": (_, field) => edit("photo", { durationMinutes: wholeOf(field) }),
    "duel-start": (_, field) => edit("photo", { startLocal: field.value }),
    "duel-end": (_, field) => edit("photo", { endLocal: field.value }),
    "duel-wager-comment": (_, field) => edit("photo", { wagerComment: commentOf(field) }),
  };
  // Choosing as second the person who is already first empties the first place. Otherwise A and A
  // would be lined up as A and nobody, and the latest choice would be lost. The first place needs
  // no such care, since a repeated key is dropped from the second.
  return {
    click: {
      "duel-format": (format) => setFormat(formatOf(format)),
      "duel-participant-remove": (id) => tick(id, false),
      "duel-favorite-opponent": (id) => edit("photo", { format: "pair", ...withPhotographers([draft().first, id]) }),
      "duel-window-mode": (mode) => edit("photo", { duelMode: windowOf(mode) }),
      "duel-stake-mode": (mode) => edit("photo", { stakeMode: stakeModeOf(mode) }),
      "duel-stake-preset": (stake, { dataset }) =>
        edit("photo", withStake(stakeModeOf(dataset.duelStakeKind), Number(stake))),
    },
    input: { ...typing, "duel-participant-search": (_, field) => editor.searchPicker("photo", field.value) },
    change: {
      ...typing,
      "duel-cross-city": (_, box) => switchCrossCity(isTicked(box)),
      "duel-participant-id": (_, box) => tick(box.value, isTicked(box)),
      "duel-first": (_, { value }) => edit("photo", withPhotographers([value, draft().second])),
      "duel-second": (_, { value }) =>
        edit("photo", withPhotographers([draft().first === value ? "" : draft().first, value])),
    },
  };
}

function cityControls(editor: Editor, arena: Arena): Actions {
  const edit = editor.edit<"city">;
  const draft = () => editor.composition().city;
  const tick = (code: string, isOn: boolean) =>
    edit("city", { format: "group", ...withCities(toggled(draft().participantCityCodes, code, isOn)) });

  function setFormat(format: CommonDraft["format"]): void {
    // Shortens the list for the same reason as in the photographers' form: more than two cities
    // make a group.
    edit("city", { format, ...(format === "pair" && withCities([draft().challengerCity, draft().opponentCity])) });
  }

  // The city fields share one action and are told apart by name. A name not listed here is handled
  // as the stake, so a new field needs its own branch before the last one.
  function setField(name: string, field: Field, event: Event): void {
    if (name === "challengerCity") edit("city", withCities([field.value, draft().opponentCity]));
    else if (name === "opponentCity") edit("city", withCities([draft().challengerCity, field.value]));
    else if (name === "durationMinutes") edit("city", { durationMinutes: wholeOf(field) });
    else if (name === "wagerComment") edit("city", { wagerComment: commentOf(field) });
    else typeStake(arena, editor, "city", field, event);
  }

  return {
    click: {
      "city-duel-format": (format) => setFormat(formatOf(format)),
      "city-duel-participant-remove": (code) => tick(code, false),
      "city-duel-metric": (metric) =>
        edit("city", { metric: metric === "revenue_per_exit" ? metric : "total_revenue" }),
      "city-duel-window": (mode) => edit("city", { windowMode: windowOf(mode) }),
      "city-duel-stake-mode": (mode) => edit("city", { stakeMode: stakeModeOf(mode) }),
      "city-duel-stake-preset": (stake, { dataset }) =>
        edit("city", withStake(stakeModeOf(dataset.cityDuelStakeKind), Number(stake))),
    },
    input: {
      "city-duel-field": setField,
      "city-duel-participant-search": (_, field) => editor.searchPicker("city", field.value),
    },
    change: { "city-duel-field": setField, "city-duel-participant-code": (_, box) => tick(box.value, isTicked(box)) },
  };
}

/** A template brings conditions. The people who are chosen stay, as many as its format holds. */
function applyTemplate({ model, choose }: Arena, editor: Editor, id: string): unknown {
  // The templates may not have been read yet, or may no longer hold this id; then neither the
  // draft nor the section changes.
  const template = model().templates.data?.items.find((each) => each.id === id);
  if (!template) return undefined;
  const { conditions, kind } = template;
  const { photo, city } = editor.composition();
  // For a pair, A, B, C becomes A, B. A group keeps the whole list.
  const fitting = (keys: string[]) => (conditions.format === "pair" ? keys.slice(0, 2) : keys);
  if (kind === "city") {
    // The city draft reads its period from windowMode, while a template carries it as duelMode.
    // Without this copy the period would fall back to the whole day.
    const terms = { ...conditions, windowMode: conditions.duelMode };
    editor.edit("city", readCityDraft({ ...terms, ...withCities(fitting(city.participantCityCodes)) }, city.scope, ""));
  } else {
    // Spread after the conditions, so the people and the cross-city choice of the current form
    // win. The reader returns a complete draft, so anything the template does not give goes back
    // to its default instead of keeping what was typed.
    const people = { crossCity: photo.crossCity, ...withPhotographers(fitting(photo.participantEmployeeIds)) };
    editor.edit("photo", readPhotoDraft({ ...conditions, ...people }, photo.scope));
  }
  return choose({ section: "create", kind: kind === "city" ? "cities" : "photographers" });
}

export function bindComposerControls(arena: Arena, editor: Editor): void {
  const { host, page } = arena;
  bindActions(host, page, photoControls(editor, arena));
  bindActions(host, page, cityControls(editor, arena));
  bindActions(host, page, { click: { "duel-template-apply": (id) => applyTemplate(arena, editor, id) } });

  // On a phone a tapped button leaves the focus in the field, which the painter then would not change.
  function showChosenValue({ target }: Event): void {
    const field = document.activeElement;
    // The tap may land on an element inside the button, so the search goes up from the target.
    const isButton = target instanceof Element && target.closest(".duel-composer button");
    if (isButton && field instanceof HTMLInputElement && page.contains(field)) showDrawnValue(field);
  }
  // Tied to the host's signal, so the listener goes when the host is aborted.
  page.addEventListener("click", showChosenValue, { signal: host.signal });
}
