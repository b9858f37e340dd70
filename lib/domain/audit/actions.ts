// What was done, and to what kind of record, in words. The server's search finds events by the same words.
import { asRecord } from "../../parse";

export const ENTITY_LABELS: Readonly<Record<string, string>> = {
  access_delegation: "Делегирование доступа",
  expense: "Расход",
  dir_expense: "Дир-расход",
  payroll_payout: "Выплата",
  business_day: "Рабочий день",
  work_shift: "Выход сотрудника",
  dir_settlement: "Отдал партнёру",
  dir_config: "Доли партнёров",
  dir_debt: "Долг Зорвикос",
  director_split_config: "Распределение партнёров",
  rate_config: "Тарифы ЗП",
  target: "Цель",
  decade_target: "План декады",
  inventory: "Инвентаризация",
  equipment: "Техника",
  photo_check: "Чек",
  check_delivery: "Доставка чека",
  access_grant: "Права доступа",
  academy: "Академия",
  account: "Аккаунт",
  addon_product: "Товар допродаж",
  addon_sale: "Допродажа",
  audit_review: "Разбор предупреждения",
  bonus_rule: "Правило бонуса",
  city: "Город",
  document: "Документ",
  document_folder: "Папка документов",
  employee: "Сотрудник",
  expense_category: "Категория расходов",
  gamif_config: "Геймификация",
  goal: "Цель сотрудника",
  lead: "Лид",
  manual_expense: "Расход",
  onboarding_template: "Шаг обучения",
  ops_settings: "Системные настройки",
  photo_registration: "Заявка фотографа",
  post: "Публикация",
  quick_links: "Быстрые ссылки",
  share_staged: "Полученный файл",
  shipment_mark: "Отправка денег",
  shipment: "Отправка денег",
  test_check_cleanup: "Очистка тестовых чеков",
  webauthn: "Ключ входа",
  month_closure: "Закрытие месяца",
  task: "Задача",
  task_recurring: "Повторяющаяся задача",
  task_template: "Шаблон задачи",
  tg_chats: "Telegram-чаты",
  api_token: "Ключ API",
};

export function entityLabel(entity: unknown): string {
  const key = String(entity ?? "")
    .trim()
    .toLowerCase();
  return Object.hasOwn(ENTITY_LABELS, key) ? (ENTITY_LABELS[key] ?? "") : "Изменение";
}

export type ActionGroup = "revenue" | "delete" | "check" | "day" | "rates" | "bonus" | "money" | "gear" | "other";

const GROUPS: Partial<Record<ActionGroup, string>> = {
  revenue: "work_day.shift_create work_day.shift_edit",
  delete:
    "work_day.shift_delete expense.file.delete expense.receipt.delete expense.delete addon_sale.delete " +
    "inventory.delete equipment.delete",
  check: "check.edit photo_check.edit",
  day: "work_day.reopen work_day.status_change work_day.plan_edit work_day.commit day.autoclose",
  rates: "rate_config.update dir_config.update",
  bonus: "bonus_rule.set bonus_rule.delete",
  money:
    "payroll.payout dir_expense.create dir_expense.delete dir_expense.reverse dir_settlement.set expense.create " +
    "expense.update expense.approval expense.file.upload expense.receipt.upload addon_sale.create addon_sale.correct",
  gear:
    "inventory.upsert inventory.serial inventory.split inventory.move inventory.audit_adjust inventory.audit_finish " +
    "inventory.audit_start inventory.audit_done inventory.access equipment.upsert equipment.issue equipment.return",
};

const GROUP_BY_ACTION = new Map(
  Object.entries(GROUPS).flatMap(([group, actions]) =>
    actions.split(" ").map((action) => [action, group as ActionGroup]),
  ),
);

export function actionGroup(action: string): ActionGroup {
  return GROUP_BY_ACTION.get(action) ?? "other";
}

/** After the author's name: "изменил выход". */
const ACTION_LABELS: Readonly<Record<string, string>> = {
  "work_day.shift_create": "добавил выход",
  "work_day.shift_edit": "изменил выход",
  "work_day.shift_delete": "удалил выход",
  "work_day.status_change": "изменил статус дня",
  "work_day.reopen": "повторно открыл рабочий день",
  "work_day.plan_edit": "изменил план дня",
  "work_day.commit": "сохранил рабочий день",
  "work_day.report": "заполнил отчёт смены",
  "day.autoclose": "закрыл день автоматически",
  "check.create": "добавил чек",
  "check.edit": "исправил чек",
  "check.delete": "удалил чек",
  "photo_check.edit": "исправил чек",
  "photo_check.delete": "удалил чек",
  "check_delivery.record": "записал чек из доставки",
  "check_delivery.resolve": "закрыл доставку чека",
  "addon_sale.create": "добавил допродажу",
  "addon_sale.correct": "исправил допродажу",
  "addon_sale.delete": "удалил допродажу",
  "addon_issue.set": "изменил выдачу товара",
  "addon_product.create": "добавил товар допродаж",
  "addon_product.update": "изменил товар допродаж",
  "expense.create": "добавил расход",
  "expense.update": "изменил расход",
  "expense.delete": "удалил расход",
  "expense.restore": "вернул удалённый расход",
  "expense.approve_all": "одобрил расходы города",
  "expense.approve_all_cities": "одобрил расходы всех городов",
  "expense.file.upload": "прикрепил файл к расходу",
  "expense.file.delete": "удалил файл расхода",
  "expense.receipt.upload": "прикрепил чек к расходу",
  "expense.receipt.delete": "удалил чек расхода",
  "dir_expense.create": "добавил дир-расход",
  "dir_expense.update": "изменил дир-расход",
  "dir_expense.delete": "удалил дир-расход",
  "dir_expense.reverse": "отменил дир-расход",
  "dir_settlement.set": "изменил выплату партнёру",
  "dir_settlement.delete": "удалил выплату партнёру",
  "dir_config.update": "изменил доли партнёров",
  "dir_debt.create": "добавил запись долга",
  "dir_debt.delete": "удалил запись долга",
  "dir_debt.start": "изменил начальный долг",
  "rate_config.update": "изменил тарифы зарплаты",
  "payroll.payout": "отметил выплату",
  "payroll.note": "изменил заметку выплаты",
  "payment.mark": "отметил отправку денег",
  "payment.receipt.upload": "прикрепил чек перевода",
  "payment.receipt.delete": "удалил чек перевода",
  "target.set": "изменил план месяца",
  "decade_target.set": "изменил план декады",
  "summary_note.set": "изменил заметку дня",
  "bonus_rule.set": "изменил правило бонуса",
  "bonus_rule.delete": "удалил правило бонуса",
  "goal.set": "изменил цель сотрудника",
  "goal_award.apply": "начислил премии за цели",
  "bonus.offer": "предложил бонус",
  "bonus.propose": "предложил бонус",
  "bonus.decide": "решил по бонусу",
  "inventory.upsert": "изменил позицию инвентаря",
  "inventory.serial": "изменил серийник",
  "inventory.split": "разделил позицию",
  "inventory.move": "перевёз инвентарь",
  "inventory.delete": "списал позицию",
  "inventory.access": "изменил доступ к инвентарю",
  "inventory.audit_start": "начал ревизию",
  "inventory.audit_done": "проверил позицию",
  "inventory.audit_adjust": "исправил остаток по ревизии",
  "inventory.audit_finish": "завершил ревизию",
  "equipment.upsert": "изменил технику",
  "equipment.issue": "выдал технику",
  "equipment.return": "принял технику",
  "equipment.delete": "удалил технику",
  "employee.create": "добавил сотрудника",
  "employee.update": "изменил карточку сотрудника",
  "employee.move": "перевёл сотрудника",
  "employee.merge": "объединил карточки сотрудника",
  "employee.delete": "удалил сотрудника",
  "employee.revoke_access": "закрыл доступ сотрудника",
  "penalty.accrue": "начислил штраф",
  "penalty.cancel": "отменил штраф",
  "penalty_rule.update": "изменил правило штрафа",
  "registration.approve": "одобрил заявку фотографа",
  "registration.reject": "отклонил заявку фотографа",
  "month.close": "закрыл месяц",
  "month.reopen": "открыл месяц",
  "city.create": "создал город",
  "city.archive": "отправил город в архив",
  "city.team": "изменил команду города",
  "city.chats": "изменил чаты города",
  "city.provision": "повторил подключение города",
  "city.bot_restart": "перезапустил бота чатов",
  "academy.create": "добавил материал Академии",
  "academy.update": "изменил материал Академии",
  "academy.delete": "удалил материал Академии",
  "academy.import": "загрузил курс в Академию",
  "task.create": "поставил задачу",
  "task.delete": "удалил задачу",
  "access_grant.update": "изменил права доступа",
  "access_grant.revoke_city": "закрыл доступ к городу",
  "access_delegation.create": "дал город на время",
  "access_delegation.revoke": "забрал город, данный на время",
  "account.create": "создал аккаунт",
  "account.credentials": "задал логин и пароль",
  "api_token.create": "создал ключ API",
  "api_token.revoke": "отозвал ключ API",
  "audit_review.submit": "отправил разбор",
  "audit_review.resolve": "закрыл предупреждение",
  "audit_review.reopen": "вернул случай на проверку",
};

const APPROVALS: Readonly<Record<string, string>> = {
  approved: "одобрил расход",
  rejected: "отклонил расход",
  pending: "вернул расход на одобрение",
};

/** Families whose many commands mean the same to a reader. */
const BY_FAMILY: Readonly<Record<string, string>> = { day_plan: "изменил план выходов", point: "изменил точки города" };

const BY_ENDING = { ".delete": "удалил запись", ".create": "создал запись", ".upload": "прикрепил файл" };

export function actionLabel(action: unknown, detail?: unknown): string {
  const code = String(action ?? "");
  if (code === "expense.approval") {
    const { after, to } = asRecord(detail);
    const decision = APPROVALS[String(asRecord(after).approval ?? to)];
    if (decision) return decision;
  }
  const known = ACTION_LABELS[code] ?? BY_FAMILY[code.split(".")[0] ?? ""];
  if (known) return known;
  return Object.entries(BY_ENDING).find(([ending]) => code.endsWith(ending))?.[1] ?? "изменил данные";
}
