/** The academy's own names for its steps, badges and kinds of module. */

/** From the first step to the fifth. */
export const STEP_TITLES = ["Ученик", "Практик", "Мастер", "Наставник", "Эксперт"];

export const BADGE_EMOJI: Record<string, string> = {
  start: "🌱",
  light: "💡",
  posing: "🧍",
  service: "🤝",
  checks: "🧾",
  care: "🧰",
};

/** A module of any other kind is shown as "common". */
export const MODULE_KINDS: Record<string, { label: string; icon: string }> = {
  common: { label: "Общее", icon: "book-open" },
  shooting: { label: "Съёмка", icon: "camera" },
  sales: { label: "Общение и продажи", icon: "message-circle" },
  equipment: { label: "Техника", icon: "wrench" },
};

export function stepTitle(step: number): string {
  return STEP_TITLES[step - 1] ?? "";
}
