import type { WaTemplate } from "../contacts/links";

export const WA_TEMPLATES: readonly WaTemplate[] = [
  {
    code: "greeting",
    label: "Первое сообщение",
    text: "{имя}, добрый день! Вы откликались на вакансию фотографа ({город}). Когда вам удобно поговорить?",
    stages: ["new"],
  },
  {
    code: "missed",
    label: "Не дозвонились",
    text: "{имя}, мы звонили вам по вакансии фотографа ({город}). Напишите, когда удобно перезвонить.",
    stages: ["no_answer", "callback"],
  },
  {
    code: "invitation",
    label: "Приглашение на собеседование",
    text: "{имя}, приглашаем вас на собеседование ({город}). Какой день и время вам подойдут?",
    stages: ["callback", "new"],
  },
  {
    code: "reminder",
    label: "Напоминание о встрече",
    text: "{имя}, ждём вас на собеседовании ({город}). Если планы изменятся, напишите нам.",
    stages: ["scheduled"],
  },
  {
    code: "farewell",
    label: "Оставить контакт",
    text: "{имя}, спасибо за ответ! Если передумаете, напишите нам: будем рады.",
    stages: ["refused"],
  },
];
