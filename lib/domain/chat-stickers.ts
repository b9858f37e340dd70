/** A sticker travels as the text of its message: "[[sticker:done]]". */
export const STICKERS = {
  done: "Готово",
  thanks: "Спасибо",
  run: "Бегу",
  fire: "Огонь",
  break: "Перерыв",
  hooray: "Ура!",
  help: "Нужна помощь",
  morning: "Доброе утро",
} as const;

export type StickerId = keyof typeof STICKERS;

function isSticker(id: string): id is StickerId {
  return Object.hasOwn(STICKERS, id);
}

export function stickerBody(id: StickerId): string {
  return `[[sticker:${id}]]`;
}

/** What stands for it in one line. */
export function stickerText(body: string): string | undefined {
  const sticker = stickerFromBody(body);
  return sticker && `Стикер · ${sticker.label}`;
}

/** Nothing for any other text, also for a sticker that this version does not know. */
export function stickerFromBody(body: string): { id: StickerId; label: string } | undefined {
  const [, id = ""] = /^\[\[sticker:([a-z]+)\]\]$/.exec(body.trim()) ?? [];
  return isSticker(id) ? { id, label: STICKERS[id] } : undefined;
}
