// What each action does to a city's cards. Shifts are never touched: they keep the names they were recorded with.
import type { PointChange, ShootingPoint } from "../../contracts/points";
import { asText } from "../../lib/parse";
import { readChoice, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { newId } from "../ground/records";
import type { City } from "../ground/world";
import { newCard, type PointDirectory } from "./cards";
import { cardNamed, directoryOf, isSameName, namesInUse } from "./records";

type Action = PointChange["action"];

/** Refuses before it changes anything. */
type Change = (directory: PointDirectory, input: Body, city: City) => void;

/**
 * Has to list the same actions as the keys of CHANGES; this list decides what a request may name.
 */
const ACTIONS = ["initialize", "import", "create", "rename", "alias", "merge", "archive", "restore"] as const;

/**
 * Finds archived cards too, or restore could not reach them; a merged card counts as gone.
 */
function cardById({ cards }: PointDirectory, id: unknown): ShootingPoint {
  const card = cards.find((known) => known.id === asText(id) && !known.mergedInto);
  if (!card) throw new Refusal(404, "Точка не найдена. Обновите справочник.");
  return card;
}

/** A name belongs to one card only, or search would offer two places for it. */
function readFreeName(directory: PointDirectory, value: unknown, owner?: ShootingPoint): string {
  const name = readText(value, "Название", 120).trim();
  if (!name) throw new Refusal(400, "Укажите название точки");
  const holder = cardNamed(directory, name);
  // The owner may take a name it already holds, so a card can be renamed to one of its own
  // variants.
  if (holder && holder !== owner) throw new Refusal(400, `Это название уже занято точкой «${holder.name}»`);
  return name;
}

function addAliases(card: ShootingPoint, names: readonly string[]): void {
  const all = [card.name, ...card.aliases, ...names];
  // Keeps the first of equal names. The card's own name stands first and is cut off by the slice,
  // so it is never listed as its own variant. Набережная with Наба, renamed to Речной бульвар,
  // ends with Наба, Набережная.
  card.aliases = all.filter((name, index) => all.findIndex((other) => isSameName(name, other)) === index).slice(1);
}

const collectOldNames: Change = (directory, _input, city) => {
  // A name that a card already has, also as a variant, is passed over, so a repeated import adds
  // no second card for it.
  const unknown = namesInUse(city).filter((name) => !cardNamed(directory, name));
  directory.cards.push(...unknown.map((name) => newCard(newId(city.world), name)));
  directory.initialized = true;
};

const CHANGES: Readonly<Record<Action, Change>> = {
  initialize: collectOldNames,
  import: collectOldNames,
  create(directory, input, city) {
    const name = readFreeName(directory, input.name);
    directory.cards.push(newCard(newId(city.world), name));
  },
  rename(directory, input) {
    const card = cardById(directory, input.id);
    // Must be kept before the next line overwrites it, or the old name would be lost and shifts
    // recorded with it would match no card.
    const former = card.name;
    card.name = readFreeName(directory, input.name, card);
    addAliases(card, [former]);
  },
  alias(directory, input) {
    const card = cardById(directory, input.id);
    // The name is checked before the list is touched, so a refusal leaves the card as it was.
    addAliases(card, [readFreeName(directory, input.alias, card)]);
  },
  merge(directory, input) {
    const [source, target] = [cardById(directory, input.sourceId), cardById(directory, input.targetId)];
    // Only the target has to be active: an archived source may still be merged away.
    if (source === target || target.archived) throw new Refusal(400, "Выберите другую действующую точку");
    // The target takes over the source's name and variants, so all of them now lead to it.
    addAliases(target, [source.name, ...source.aliases]);
    // The source card stays in the list with a pointer to the target, and cardById no longer finds
    // it.
    source.mergedInto = target.id;
  },
  archive(directory, input) {
    cardById(directory, input.id).archived = true;
  },
  restore(directory, input) {
    cardById(directory, input.id).archived = false;
  },
};

export function readAction(value: unknown): Action {
  return readChoice(value, "Действие", ACTIONS);
}

/** Every accepted action raises the revision by one, also one that finds nothing to do: the client's proof is that step. */
export function changeDirectory(city: City, action: Action, input: Body): void {
  const directory = directoryOf(city);
  // Only initialize may begin a directory. On one that already exists it does the same as import.
  if (!directory.initialized && action !== "initialize") throw new Refusal(400, "Сначала создайте справочник точек");
  CHANGES[action](directory, input, city);
  // Reached only if the action did not throw, so a refused one leaves the revision alone.
  directory.revision += 1;
}
