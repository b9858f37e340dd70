/*
 * Keeps the catalogue of memes for the first and last places of the rankings and finds the one to
 * show for a place and period. Slots store only ids; resolveAsset looks the id up in the
 * catalogue, falling back on the default slots, and memeFiles turns the entry found into file
 * names. The same default slots fill the gaps when the game's settings are parsed.
 */
import type { MemePeriod, MemePlace, MemeSlots } from "../../contracts/gamif-config";
import { asRecord } from "../parse";

export interface Meme {
  /**
   * Saved in slots and also the stem of the file names, so renaming one means renaming its files,
   * and slots saved with the old id fall back to the default.
   */
  id: string;
  kind: MemePlace;
  label: string;
  /** A picture; the others are short loops with a poster. */
  isStill?: true;
  /** Marked "18+". */
  explicit?: true;
}

export const MEME_CATALOG: readonly Meme[] = [
  { id: "leader-01-roar", kind: "leader", label: "Кот победитель" },
  { id: "leader-02-headphones", kind: "leader", label: "Кот в наушниках" },
  { id: "leader-03-dancing-cats", kind: "leader", label: "Танцующие коты" },
  { id: "leader-04-black-cat", kind: "leader", label: "Чёрный кот" },
  { id: "leader-05-petting", kind: "leader", label: "Гладят победителя" },
  { id: "leader-06-throne-loop", kind: "leader", label: "Трон победителя" },
  { id: "leader-07-throne", kind: "leader", label: "Котёнок на троне", isStill: true },
  { id: "last-01-cry", kind: "last", label: "Плачущий кот" },
  { id: "last-02-kitten-defeat", kind: "last", label: "Котёнок в поражении" },
  { id: "last-03-stunned", kind: "last", label: "Ошарашенный кот" },
  { id: "last-04-poop-cat", kind: "last", label: "Кот и какашка" },
  { id: "last-05-priplyli", kind: "last", label: "Приплыли", explicit: true },
  { id: "last-06-no-words", kind: "last", label: "Нет слов", explicit: true, isStill: true },
  { id: "last-07-curse", kind: "last", label: "Проклятие", explicit: true, isStill: true },
  { id: "last-08-fairy", kind: "last", label: "Фея мышка", explicit: true, isStill: true },
  { id: "last-09-kardo", kind: "last", label: "Кардо, пусти", isStill: true },
];

/**
 * Each id has to be in the catalogue under the same place, or resolveAsset finds nothing to fall
 * back on.
 */
export const DEFAULT_MEMES: Readonly<MemeSlots> = {
  leader: {
    day: "leader-01-roar",
    decade: "leader-03-dancing-cats",
    month: "leader-06-throne-loop",
    all: "leader-07-throne",
  },
  last: { day: "last-02-kitten-defeat", decade: "last-03-stunned", month: "last-06-no-words", all: "last-09-kardo" },
};

/** All eight slots, each as the function chooses. */
export function memeSlots(choose: (place: MemePlace, period: MemePeriod) => string): MemeSlots {
  const periodsOf = (place: MemePlace) => ({
    day: choose(place, "day"),
    decade: choose(place, "decade"),
    month: choose(place, "month"),
    all: choose(place, "all"),
  });
  return { leader: periodsOf("leader"), last: periodsOf("last") };
}

/** Under the memes' folder. */
export function memeFiles({ id, isStill }: Meme): { file: string; poster?: string } {
  // `leader-07-throne` is a still and gives only `leader-07-throne.jpg`; `last-01-cry` gives
  // `last-01-cry.mp4` with `posters/last-01-cry.webp`.
  return isStill ? { file: `${id}.jpg` } : { file: `${id}.mp4`, poster: `posters/${id}.webp` };
}

/** A slot that names an unknown meme gets the default; one that is empty, or names the other place's, gets none. */
export function resolveAsset(period: string | undefined, kind: MemePlace, slots?: unknown): Meme | undefined {
  // A missing period counts as `month`. One that is no slot, such as `week`, finds nothing in the
  // defaults either, so the result is undefined.
  const chosenIn = (record: unknown) => asRecord(asRecord(record)[kind])[(period || "month").toLowerCase()];
  const named = (id: unknown) => MEME_CATALOG.find((meme) => meme.id === id);
  // Has to come before the lookup: an empty id matches no meme, so the next line would bring the
  // default back into a slot that was emptied.
  if (chosenIn(slots) === "") return undefined;
  const meme = named(chosenIn(slots)) ?? named(chosenIn(DEFAULT_MEMES));
  // Compared after the fallback, so `last-01-cry` in a leader's slot shows nothing rather than the
  // leader's default.
  return meme?.kind === kind ? meme : undefined;
}
