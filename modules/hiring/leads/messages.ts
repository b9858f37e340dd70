/*
 * Ties each message text to the lead stages it is meant for, as one read-only list.
 */
import type { WaTemplate } from "../contacts/links";
import { MESSAGE_TEXTS } from "./message-texts";

/**
 * Stages may overlap: `callback` stands under both `missed` and `invitation`, and `new` under both
 * `greeting` and `invitation`, so a lookup by stage can yield several templates.
 */
export const WA_TEMPLATES: readonly WaTemplate[] = [
  { code: "greeting", label: "Первое сообщение", text: MESSAGE_TEXTS.greeting, stages: ["new"] },
  { code: "missed", label: "Не дозвонились", text: MESSAGE_TEXTS.missed, stages: ["no_answer", "callback"] },
  {
    code: "invitation",
    label: "Приглашение на собеседование",
    text: MESSAGE_TEXTS.invitation,
    stages: ["callback", "new"],
  },
  { code: "reminder", label: "Напоминание о встрече", text: MESSAGE_TEXTS.reminder, stages: ["scheduled"] },
  { code: "farewell", label: "Оставить контакт", text: MESSAGE_TEXTS.farewell, stages: ["refused"] },
];
