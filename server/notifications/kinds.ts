// Everything that people can be told of: the switches, the factory texts and who hears of it unless they choose.
import type { AccountRole } from "../../contracts/account-access";
import type { NotificationChannels } from "../../contracts/notifications";
import { ACTIVE_NOTIF_KINDS } from "../../lib/domain/notification-kinds";
import type { Placeholder } from "./sample-seed";

/**
 * One shape for two uses: a finished text with real values in it, and the pattern with "{name}"
 * marks that the owner edits.
 */
export interface Text {
  title: string;
  body: string;
}

/**
 * The wording is a function and not a string, so one definition yields both the finished text and
 * the editable pattern. Given "{city}" as the city, the closing of a day writes "Смена закрыта:
 * {city}"; given the real title, it writes the text people read.
 */
export interface FactoryTemplate {
  /**
   * The name that a notice carries in `template`. It is looked up within the notice's own kind, so
   * a key has to stand under the kind it is sent with, or isUrgent will not find its flag.
   */
  key: string;
  label: string;
  /** Stands under «Требует действия», and so counts in the bell, whatever else its kind tells. */
  isUrgent?: true;
  /** With "{name}" for every value it gives the text that people edit. */
  write(values: Readonly<Record<Placeholder, string>>): Text;
}

/**
 * The optional flags are either true or absent, and absence means no: a new kind is not urgent,
 * not pushed and not offered to recruiters until it says so.
 */
interface Kind {
  /**
   * Part of the slot under which choices and presets are stored. Renaming a kind leaves the
   * choices made under the old name unread, and people fall back to the factory channels.
   */
  kind: string;
  label: string;
  /** All its texts are urgent. */
  isUrgent?: true;
  /** Sent to the phone unless the role's preset or the person says otherwise. */
  isPushed?: true;
  /** Recruiters hear of it too. */
  isForHiring?: true;
  /** None for a text that the page takes apart, which nobody may edit. */
  templates: FactoryTemplate[];
}

/**
 * For texts that merely inform. It sets no urgency of its own, though the kind's flag or the
 * shared list of active kinds can still make the notice urgent.
 */
function text(key: string, label: string, write: FactoryTemplate["write"]): FactoryTemplate {
  return { key, label, write };
}

/** Whoever reads it is the one who has to go on: to decide, or to do once more what came back. */
function request(...template: Parameters<typeof text>): FactoryTemplate {
  // The arguments are typed from `text` itself, so both helpers keep the same signature. The flag
  // belongs to this one template: a rejected expense calls for action by it, while an approved one
  // of the same kind gets nothing from it.
  return { ...text(...template), isUrgent: true };
}

/**
 * The order matters to people: kindsOf keeps it, and channelRows lists the switches in the same
 * order. Each `kind` stands here once, which kindOf relies on, since it stops at the first match.
 * Some titles are also read by the page, as the notes beside them tell, so their first words and
 * colons are not free to change.
 */
export const KINDS: readonly Kind[] = [
  {
    kind: "registration",
    label: "Заявки на регистрацию",
    isUrgent: true,
    isPushed: true,
    templates: [
      text("registration", "Новая заявка", (v) => ({
        title: `Заявка на регистрацию: ${v.name}`,
        body: `${v.city} · ${v.phone}`,
      })),
    ],
  },
  {
    kind: "expense_pending",
    label: "Расходы на одобрение",
    isPushed: true,
    templates: [
      text("expense_pending", "Расход ждёт решения", (v) => ({
        title: `Расход ждёт одобрения: ${v.sum}`,
        body: `${v.city} · ${v.category} · ${v.author}`,
      })),
    ],
  },
  {
    kind: "expense_decided",
    label: "Решения по моим расходам",
    templates: [
      text("expense_approved", "Одобрен", (v) => ({
        title: `Расход одобрен: ${v.sum}`,
        body: `${v.city} · ${v.category} · ${v.decision}`,
      })),
      request("expense_rejected", "Отклонён", (v) => ({
        title: `Расход отклонён: ${v.sum}`,
        body: `${v.city} · ${v.category} · ${v.decision}`,
      })),
    ],
  },
  {
    kind: "lead",
    label: "Новые лиды",
    isPushed: true,
    isForHiring: true,
    templates: [
      text("lead", "Новый лид", (v) => ({
        title: `Новый лид: ${v.name}`,
        body: `${v.city}`,
      })),
    ],
  },
  {
    kind: "interview",
    label: "Собеседования",
    isPushed: true,
    isForHiring: true,
    templates: [
      text("interview", "Запись на собеседование", (v) => ({
        title: `Собеседование: ${v.name}`,
        body: `${v.city} · ${v.date} · ${v.time}`,
      })),
      text("interview_moved", "Перенос собеседования", (v) => ({
        title: `Собеседование перенесено: ${v.name}`,
        body: `${v.city} · ${v.before} → ${v.date} ${v.time}`,
      })),
    ],
  },
  {
    kind: "task",
    label: "Задачи",
    isPushed: true,
    templates: [
      text("task_assigned", "Поручена", (v) => ({
        title: `Новая задача: ${v.text}`,
        body: `${v.author} · до ${v.date}`,
      })),
      text("task_returned", "Возвращена", (v) => ({
        title: `Задача вернулась: ${v.text}`,
        body: `${v.author}: ${v.reason}`,
      })),
      text("task_reminder", "Напоминание о задаче", (v) => ({
        title: `Напоминание о задаче: ${v.text}`,
        body: `${v.author} · до ${v.date}`,
      })),
      text("task_submitted", "Сдана", (v) => ({
        title: `Задача сдана: ${v.text}`,
        body: `${v.author}`,
      })),
    ],
  },
  {
    kind: "plan_below",
    label: "День ниже плана",
    isPushed: true,
    templates: [
      text("plan_below", "Ниже плана", (v) => ({
        title: `Ниже плана на ${v.percent}%: ${v.city}`,
        body: `${v.date} · ${v.sum} из ${v.plan}`,
      })),
    ],
  },
  {
    kind: "shift_closed",
    label: "Закрытие дня",
    isPushed: true,
    templates: [
      text("shift_closed", "День закрыт", (v) => ({
        title: `Смена закрыта: ${v.city}`,
        body: `${v.date} · сбор ${v.sum} · выходов: ${v.exits}`,
      })),
      text("shift_reopened", "День открыт заново", (v) => ({
        title: `Смена открыта заново: ${v.city}`,
        body: `${v.date} · ${v.reason}`,
      })),
    ],
  },
  {
    kind: "shift_started",
    label: "Начало смены",
    templates: [
      text("shift_started", "Начало смены", (v) => ({
        title: `Начало смены: ${v.name}`,
        body: `${v.city} · ${v.time}`,
      })),
    ],
  },
  {
    kind: "shift_finished",
    label: "Завершение смены",
    templates: [
      text("shift_finished", "Завершение смены", (v) => ({
        title: `Смена завершена: ${v.name}`,
        body: `${v.city} · ${v.time} · сбор ${v.sum}`,
      })),
    ],
  },
  {
    kind: "check",
    label: "Чеки",
    templates: [
      text("check", "Новый чек", (v) => ({
        title: `Чек ${v.sum}: ${v.name}`,
        body: `${v.city} · ${v.time}`,
      })),
      // The panel recognises the first words, and leaves the reason to the audit log.
      text("check_deleted", "Удалён чек", (v) => ({
        title: `🗑️ Удалён чек: ${v.name}`,
        body: `${v.city} · ${v.sum}. Причина: ${v.reason}`,
      })),
    ],
  },
  {
    kind: "bonus",
    label: "Бонусы",
    templates: [
      request("bonus_proposed", "Предложен", (v) => ({
        title: `Предложен бонус: ${v.name}`,
        body: `${v.city} · ${v.sum} · ${v.reason}`,
      })),
      text("bonus_approved", "Одобрен", (v) => ({
        title: `Бонус одобрен: ${v.name}`,
        body: `${v.city} · ${v.sum} · ${v.reason}`,
      })),
      text("bonus_rejected", "Отклонён", (v) => ({
        title: `Бонус отклонён: ${v.name}`,
        body: `${v.city} · ${v.sum} · ${v.reason}`,
      })),
    ],
  },
  {
    kind: "goal",
    label: "Цели",
    templates: [
      text("goal", "Награды за цели", (v) => ({
        title: `Начислены награды за цели: ${v.city}`,
        body: `${v.month} · ${v.sum}`,
      })),
    ],
  },
  {
    kind: "check_alert",
    label: "Нет чеков",
    isPushed: true,
    templates: [
      text("check_silence", "Нет новых чеков", (v) => ({
        // What follows a colon in an alert about checks is taken for the employee's name.
        title: `Нет чеков ${v.minutes} мин · ${v.city}`,
        body: "Проверь, доходят ли чеки до рабочего дня",
      })),
    ],
  },
  {
    kind: "office_rent",
    label: "Аренда офиса",
    templates: [
      text("office_rent", "Срок оплаты", (v) => ({
        title: `Аренда офиса: ${v.sum}`,
        body: `${v.city} · оплатить до ${v.date} и внести расход`,
      })),
    ],
  },
  {
    kind: "post",
    label: "Посты",
    templates: [
      request("post_pending", "Пост ждёт согласования", (v) => ({
        title: `Пост ждёт согласования: ${v.title}`,
        body: `${v.author}`,
      })),
      text("post_approved", "Пост согласован", (v) => ({
        title: `Пост согласован: ${v.title}`,
        body: `${v.decision}`,
      })),
      request("post_rejected", "Пост отклонён", (v) => ({
        title: `Пост отклонён: ${v.title}`,
        body: `${v.decision}`,
      })),
    ],
  },
  {
    kind: "hr",
    label: "Даты сотрудников",
    templates: [
      text("hr_birthday", "День рождения", (v) => ({
        title: `День рождения: ${v.name}`,
        body: `${v.city}`,
      })),
      text("hr_document", "Документ", (v) => ({
        title: `Истекает документ: ${v.name}`,
        body: `${v.city} · ${v.date}`,
      })),
    ],
  },
  {
    kind: "inventory_serial",
    label: "Серийники техники",
    templates: [
      text("inventory_serial", "Серийник заменён", (v) => ({
        title: `Серийник заменён: ${v.name}`,
        body: `${v.city} · ${v.old} → ${v.new} · ${v.author}`,
      })),
    ],
  },
  {
    kind: "inventory_arrival",
    label: "Техника из других городов",
    templates: [
      text("inventory_arrival", "Передана в город", (v) => ({
        title: `Передана техника: ${v.name}`,
        body: `${v.origin} → ${v.city} · ${v.count} шт · ${v.author}`,
      })),
    ],
  },
  {
    kind: "hiring_sms_problem",
    label: "Сбои SMS кандидатам",
    isPushed: true,
    templates: [
      text("hiring_sms_problem", "Сбой SMS", (v) => ({
        title: "SMS кандидатам не отправляются",
        body: `${v.problem}`,
      })),
    ],
  },
  {
    kind: "digest",
    label: "Сводки",
    isForHiring: true,
    templates: [
      text("digest_hourly", "Касса за час", (v) => ({
        title: `Касса сети за час: ${v.sum}`,
        body: `${v.from}–${v.to}`,
      })),
      text("digest_daily", "Сводка дня", (v) => ({
        title: "Сводка дня",
        body: `Уведомлений: ${v.count} · требуют действия: ${v.urgent}`,
      })),
    ],
  },
  {
    kind: "reminder",
    label: "Мои напоминания",
    isPushed: true,
    isForHiring: true,
    templates: [request("reminder", "Напоминание", (v) => ({ title: "Напоминание", body: `${v.text}` }))],
  },
  {
    kind: "app_update",
    label: "Обновления CRM",
    isForHiring: true,
    templates: [
      text("app_update", "Новая версия", (v) => ({
        title: `CRM обновлена до версии ${v.version}`,
        body: "Список изменений — в настройках",
      })),
    ],
  },
  {
    kind: "problem_report",
    label: "Сообщения о проблемах",
    isUrgent: true,
    isPushed: true,
    templates: [
      text("problem_report", "Сообщение о проблеме", (v) => ({
        title: `Проблема: ${v.author}`,
        body: `${v.place} · скриншотов: ${v.count} · ${v.text}`,
      })),
    ],
  },
  { kind: "system_observability", label: "Технические сбои", isPushed: true, templates: [] },
];

/**
 * Undefined for a name that is not in the list. channelsFor then makes up a bare kind from the
 * name, and without a choice or preset such a notice is shown in the bell but not pushed.
 */
export function kindOf(name: string): Kind | undefined {
  return KINDS.find(({ kind }) => kind === name);
}

/**
 * Decides whether an unsettled notice is put into the "active" group, which feedReply keeps past
 * its limit while unread. A notice without a template is looked up by its kind's name. That suits
 * "reminder", whose only template has the same key, but "post" has no template called "post", so a
 * post notice must name its own for the flag to be found.
 */
export function isUrgent({ kind: name, template = name }: { kind: string; template?: string }): boolean {
  const kind = kindOf(name);
  // The kind's flag covers all its templates; otherwise the one template decides. For kind
  // "bonus", "bonus_proposed" gives true here and "bonus_approved" gives undefined.
  const isRequest = kind?.isUrgent || kind?.templates.find(({ key }) => key === template)?.isUrgent;
  // The first two tests look at the name alone, so they hold for a kind without templates too.
  // Comparing with true turns the undefined of an unknown kind or a plain template into false.
  return ACTIVE_NOTIF_KINDS.includes(name) || name === "system_observability" || isRequest === true;
}

/**
 * A recruiter gets only the kinds marked for hiring: leads, interviews, digests, reminders and app
 * updates. Every other role gets the full list. This picks the rows of switches that are offered
 * and does not itself hold back a notice, because isInBell and isPushedNow never ask it.
 */
export function kindsOf(role: AccountRole): Kind[] {
  return KINDS.filter(({ isForHiring }) => isForHiring || role !== "recruiter");
}

/**
 * The last resort in channelsFor, after the person's choice and the role's preset. The bell is on
 * for every kind and the phone only for those with isPushed: "lead" gives inApp and push both
 * true, "check" gives inApp true and push false.
 */
export function factoryChannels({ kind, isPushed }: Kind): NotificationChannels {
  return { kind, inApp: true, push: isPushed === true };
}
