// What was done, and to what kind of record, in words. The server's search finds events by the same words, and its trails take
// no kind of record and no action that has none here.
import { asNumber, asRecord, isRecord } from "../../parse";
import { OWNERS } from "../../settings";

/** Of what is no key, nothing: a record may be named "constructor". */
function wordIn(words: Readonly<Record<string, string>>, key: string): string | undefined {
  // A bare `words[key]` would hand back a function that every object inherits for a name such as
  // "constructor", and the `??` of the callers would take it for a word. Undefined sends them on
  // to their next, more general word.
  return Object.hasOwn(words, key) ? words[key] : undefined;
}

/**
 * The keys are written in small letters, because `entityLabel` lowers what it looks up: a key with
 * a capital would never be found. Two kinds may share one word, as `expense` and `manual_expense`
 * do, so a word cannot be turned back into one kind. The object has no `Record<string, string>`
 * annotation, since `AuditEntity` takes its names from these keys and would widen to any string.
 */
const ENTITIES = {
  access_delegation: "Делегирование доступа",
  expense: "Расход",
  dir_expense: "Дир-расход",
  payroll_payout: "Выплата",
  business_day: "Рабочий день",
  work_shift: "Выход сотрудника",
  dir_settlement: "Отдал партнёру",
  dir_config: "Доли партнёров",
  dir_debt: `Долг ${OWNERS.creditor}`,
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
  regional_salary: "Выплата регионалу",
  director_salary: "Выплата региональному директору",
  shipment: "Отправка денег",
  test_check_cleanup: "Очистка тестовых чеков",
  webauthn: "Ключ входа",
  month_closure: "Закрытие месяца",
  task: "Задача",
  task_recurring: "Повторяющаяся задача",
  task_template: "Шаблон задачи",
  tg_chats: "Telegram-чаты",
  api_token: "Ключ API",
  addon_issue: "Выдача товара",
  arena_practice: "Тренировка",
  autumn_status: "Планы на осень",
  availability: "Доступность",
  broadcast: "Рассылка",
  check_guard: "Проверка чека",
  city_leader: "Руководитель города",
  city_leader_salary: "Оклад руководителя",
  city_template: "Шаблон города",
  day_plan: "План дня",
  duel: "Дуэль",
  duel_season: "Сезон дуэлей",
  duel_template: "Шаблон дуэли",
  employee_bonus: "Бонус",
  gallery: "Галерея",
  gallery_photo: "Фото галереи",
  goal_award: "Премии за цели",
  hiring_duty: "Дежурство найма",
  hiring_rule: "Правило найма",
  hiring_source: "Источник найма",
  interview: "Собеседование",
  inventory_access: "Доступ к инвентарю",
  inventory_audit: "Ревизия",
  inventory_audit_photo: "Фото ревизии",
  inventory_model: "Модель инвентаря",
  notification_settings: "Настройки уведомлений",
  onboarding: "Обучение",
  penalty_rule: "Правило штрафа",
  point_coordinates: "Место точки",
  point_directory: "Точки города",
  rating_formula: "Формула рейтинга",
  rating_snapshot: "Снимок рейтинга",
  shift_capacity: "Норма смен",
  shift_report: "Отчёт смены",
  shift_slot: "Смена в графике",
  shift_template: "Шаблон графика",
  hiring_sms: "SMS кандидату",
  hiring_sms_settings: "Настройки SMS",
  summary_note: "Заметка дня",
  unclosed_penalty: "Штраф",
};

/** A new one gets its word above. */
export type AuditEntity = keyof typeof ENTITIES;

/**
 * Takes a value of any type and always answers with a word, so that an event whose kind has no
 * entry can still be shown. " Expense " is trimmed and lowered to "expense" and gives "Расход";
 * null gives "Изменение".
 */
export function entityLabel(entity: unknown): string {
  // Without `?? ""`, null and undefined would turn into the texts "null" and "undefined" and be
  // looked up as if they were kinds.
  const key = String(entity ?? "")
    .trim()
    .toLowerCase();
  // The empty string is no key of `ENTITIES`, so an event without a kind ends at the same general
  // word as one of an unknown kind.
  return wordIn(ENTITIES, key) ?? "Изменение";
}

/**
 * "other" has no list in `GROUPS`, which is why that record is `Partial`: it is what `actionGroup`
 * answers for an action that stands in none of the lists.
 */
type ActionGroup = "revenue" | "delete" | "check" | "day" | "rates" | "bonus" | "money" | "gear" | "other";

/**
 * Each value is a list of whole action codes with one space between them. Where a list goes on in
 * a second string, the first must end in a space, or two codes would fuse into one that matches
 * nothing. The codes are plain text to the type checker, so a misspelled one raises no error and
 * its action lands in "other". A deletion may belong to its subject and not to `delete`:
 * `dir_expense.delete` is under `money`, `bonus_rule.delete` under `bonus`.
 */
const GROUPS: Partial<Record<ActionGroup, string>> = {
  revenue: "work_day.shift_create work_day.shift_edit work_day.shift_payment",
  delete:
    "work_day.shift_delete expense.file.delete expense.receipt.delete expense.delete addon_sale.delete " +
    "inventory.delete equipment.delete",
  check: "check.edit photo_check.edit",
  day: "work_day.reopen work_day.status_change work_day.plan_edit work_day.commit day.autoclose",
  rates: "rate_config.update dir_config.update",
  bonus: "bonus_rule.set bonus_rule.delete",
  money:
    "payroll.payout payroll.credit dir_expense.create dir_expense.delete dir_expense.reverse dir_settlement.set expense.create " +
    "expense.update expense.approval expense.file.upload expense.receipt.upload addon_sale.create addon_sale.correct",
  gear:
    "inventory.upsert inventory.serial inventory.split inventory.move inventory.audit_adjust inventory.audit_finish " +
    "inventory.audit_start inventory.audit_done inventory.access equipment.upsert equipment.issue equipment.return",
};

/**
 * Turns the lists round once, when the module loads, so that a lookup needs no search: "check.edit
 * photo_check.edit" under `check` becomes two entries, each leading to "check". An action listed
 * in two groups would silently keep the later one, as a later entry of a `Map` replaces the
 * earlier. The cast is needed because `Object.entries` gives the keys back as plain strings.
 */
const GROUP_BY_ACTION = new Map(
  Object.entries(GROUPS).flatMap(([group, actions]) =>
    actions.split(" ").map((action) => [action, group as ActionGroup]),
  ),
);

/**
 * Matches the whole code and knows neither families nor endings, unlike `actionLabel`. So
 * `check.edit` is in "check", while `check.delete`, which no list names, is in "other". A new
 * action has to be added to a list in `GROUPS` before it appears in a group.
 */
export function actionGroup(action: string): ActionGroup {
  // The lookup is in a `Map`, which has no inherited keys, so it needs no own-key test like the
  // one in `wordIn`.
  return GROUP_BY_ACTION.get(action) ?? "other";
}

/** Who did it is told beside it, and may be a woman: "изменили выход". */
const ACTIONS = {
  "work_day.shift_create": "добавили выход",
  "work_day.shift_edit": "изменили выход",
  "work_day.shift_payment": "отнесли чек к фотосессии",
  "work_day.shift_delete": "удалили выход",
  "work_day.status_change": "изменили статус дня",
  "work_day.reopen": "повторно открыли рабочий день",
  "work_day.plan_edit": "изменили план дня",
  "work_day.commit": "сохранили рабочий день",
  "work_day.report": "заполнили отчёт смены",
  "day.autoclose": "закрыли день автоматически",
  "check.create": "добавили чек",
  "check.edit": "исправили чек",
  "check.delete": "удалили чек",
  "photo_check.edit": "исправили чек",
  "photo_check.delete": "удалили чек",
  "check_delivery.record": "записали чек из доставки",
  "check_delivery.resolve": "закрыли доставку чека",
  "addon_sale.create": "добавили допродажу",
  "addon_sale.correct": "исправили допродажу",
  "addon_sale.delete": "удалили допродажу",
  "addon_issue.set": "изменили выдачу товара",
  "addon_product.create": "добавили товар допродаж",
  "addon_product.update": "изменили товар допродаж",
  "addon_product.archive": "убрали товар допродаж",
  "addon_product.restore": "вернули товар допродаж",
  "expense.create": "добавили расход",
  "expense.update": "изменили расход",
  "expense.delete": "удалили расход",
  "expense.restore": "вернули удалённый расход",
  "expense.approval": "решили по расходу",
  "expense.approve_all": "одобрили расходы города",
  "expense.approve_all_cities": "одобрили расходы всех городов",
  "expense.file.upload": "прикрепили файл к расходу",
  "expense.file.delete": "удалили файл расхода",
  "expense.receipt.upload": "прикрепили чек к расходу",
  "expense.receipt.delete": "удалили чек расхода",
  "dir_expense.create": "добавили дир-расход",
  "dir_expense.update": "изменили дир-расход",
  "dir_expense.delete": "удалили дир-расход",
  "dir_expense.reverse": "отменили дир-расход",
  "dir_settlement.set": "изменили выплату партнёру",
  "dir_settlement.delete": "удалили выплату партнёру",
  "dir_config.update": "изменили доли партнёров",
  "dir_debt.create": "добавили запись долга",
  "dir_debt.delete": "удалили запись долга",
  "dir_debt.start": "изменили начальный долг",
  "rate_config.update": "изменили тарифы зарплаты",
  "payroll.payout": "отметили выплату",
  "payroll.credit": "зачли переплату",
  "payroll.note": "изменили заметку выплаты",
  "payment.mark": "отметили отправку денег",
  "regional_salary.mark": "отметили выплату регионалу",
  "director_salary.mark": "отметили выплату региональному директору",
  "payment.receipt.upload": "прикрепили чек перевода",
  "payment.receipt.delete": "удалили чек перевода",
  "target.set": "изменили план месяца",
  "decade_target.set": "изменили план декады",
  "summary_note.set": "изменили заметку дня",
  "bonus_rule.set": "изменили правило бонуса",
  "bonus_rule.delete": "удалили правило бонуса",
  "goal.set": "изменили цель сотрудника",
  "goal_award.apply": "начислили премии за цели",
  "bonus.offer": "предложили бонус",
  "bonus.withdraw": "отозвали предложенный бонус",
  "bonus.propose": "предложили бонус",
  "bonus.decide": "решили по бонусу",
  "inventory.upsert": "изменили позицию инвентаря",
  "inventory.serial": "изменили серийник",
  "inventory.split": "разделили позицию",
  "inventory.move": "перевезли инвентарь",
  "inventory.delete": "списали позицию",
  "inventory.access": "изменили доступ к инвентарю",
  "inventory.audit_start": "начали ревизию",
  "inventory.audit_done": "проверили позицию",
  "inventory.audit_adjust": "исправили остаток по ревизии",
  "inventory.audit_finish": "завершили ревизию",
  "equipment.upsert": "изменили технику",
  "equipment.issue": "выдали технику",
  "equipment.return": "приняли технику",
  "equipment.delete": "удалили технику",
  "employee.create": "добавили сотрудника",
  "employee.update": "изменили карточку сотрудника",
  "employee.move": "перевели сотрудника",
  "employee.merge": "объединили карточки сотрудника",
  "employee.delete": "удалили сотрудника",
  "employee.revoke_access": "закрыли доступ сотрудника",
  "employee.open_access": "открыли доступ сотрудника",
  "point.create": "добавили точку",
  "point.merge": "объединили точки",
  "point.split": "разделили точки",
  "penalty.accrue": "начислили штраф",
  "penalty.cancel": "отменили штраф",
  "penalty_rule.update": "изменили правило штрафа",
  "registration.approve": "одобрили заявку фотографа",
  "registration.reject": "отклонили заявку фотографа",
  "month.close": "закрыли месяц",
  "month.reopen": "открыли месяц",
  "city.create": "создали город",
  "city.update": "изменили город",
  "city.archive": "отправили город в архив",
  "city.team": "изменили команду города",
  "city.chats": "изменили чаты города",
  "city.provision": "повторили подключение города",
  "city.bot_restart": "перезапустили бота чатов",
  "academy.create": "добавили материал Академии",
  "academy.update": "изменили материал Академии",
  "academy.delete": "удалили материал Академии",
  "academy.import": "загрузили курс в Академию",
  "task.create": "поставили задачу",
  "task.delete": "удалили задачу",
  "task.return": "вернули задачу",
  "task.reassign": "передали задачу",
  "access_grant.update": "изменили права доступа",
  "access_grant.revoke_city": "закрыли доступ к городу",
  "access_delegation.create": "дали город на время",
  "access_delegation.revoke": "забрали город, данный на время",
  "account.create": "создали аккаунт",
  "account.credentials": "задали логин и пароль",
  "api_token.create": "создали ключ API",
  "api_token.revoke": "отозвали ключ API",
  "audit_review.submit": "отправили разбор",
  "audit_review.resolve": "закрыли предупреждение",
  "audit_review.reopen": "вернули случай на проверку",
  "lead.create": "добавили лид",
  "lead.convert": "записали лида на собеседование",
  "lead.delete": "удалили лид",
  "interview.create": "записали на собеседование",
  "interview.hire": "приняли кандидата на работу",
  "post.create": "добавили публикацию",
  "post.submit": "отправили публикацию на согласование",
  "post.approve": "согласовали публикацию",
  "post.reject": "отклонили публикацию",
  "post.delete": "удалили публикацию",
  "document.upload": "загрузили документ",
  "document.delete": "удалили документ",
  "document.move": "переместили документ",
  "document.folder.create": "создали папку документов",
  "document.folder.delete": "удалили папку документов",
  "document.note.edit": "изменили заметку",
  "gallery.create": "создали галерею",
  "gallery.delete": "удалили галерею",
  "gallery.photo.upload": "добавили фото в галерею",
  "gallery.photo.delete": "удалили фото из галереи",
  "photo.delete": "удалили фото из галереи",
  "shift_slot.create": "записали на смену",
  "shift_slot.delete": "убрали запись на смену",
  "shift_slot.request": "попросили смену",
  "shift_slot.withdraw": "отозвали заявку на смену",
  "shift_slot.clear_week": "очистили неделю смен",
  "shift_template.create": "создали шаблон смен",
  "shift_template.delete": "удалили шаблон смен",
  "availability.delete": "сняли отметку о доступности",
  "duel.create": "создали матч Арены",
  "duel_season.create": "создали сезон Арены",
  "duel_template.create": "создали шаблон Арены",
  "duel_template.archive": "убрали шаблон Арены",
  "task.recurring.create": "создали повторяющуюся задачу",
  "task.recurring.delete": "удалили повторяющуюся задачу",
  "task.template.create": "создали шаблон задачи",
  "task.template.delete": "удалили шаблон задачи",
  "onboarding_step.create": "добавили шаг обучения",
  "onboarding_step.delete": "удалили шаг обучения",
  "expense_category.create": "добавили категорию расходов",
  "hiring.source.create": "добавили источник найма",
  "city_leader.assign": "назначили руководителя города",
  "city_leader_salary.mark": "отметили выплату руководителю города",
  "city_leader_salary.credit": "зачли переплату руководителю города",
  "dir_settlement.receipt": "изменили чек выплаты партнёру",
  "dir_expense.receipt.upload": "прикрепили чек к дир-расходу",
  "dir_expense.receipt.delete": "удалили чек дир-расхода",
  "city_template.update": "изменили шаблон города",
  "employee.autumn_status": "изменили планы на осень",
  "broadcast.create": "создали рассылку",
  "inventory.audit_photo": "добавили фото ревизии",
  "inventory.audit_photo_delete": "удалили фото ревизии",
  "inventory.model_photo": "изменили фото модели",
  "notification_settings.role": "изменили уведомления роли",
  "notification_settings.text": "изменили текст уведомления",
};

/**
 * These replace the neutral "решили по расходу" of `ACTIONS` when the detail of an
 * `expense.approval` tells which way the decision went. The keys are the values of the approval
 * itself, not action codes.
 */
const APPROVALS: Readonly<Record<string, string>> = {
  approved: "одобрили расход",
  rejected: "отклонили расход",
  pending: "вернули расход на одобрение",
};

/** For the commands of a family that mean the same to a reader. */
const FAMILIES = {
  day_plan: "изменили план выходов",
  point: "изменили точки города",
  availability: "изменили доступность",
  arena_practice: "изменили тренировку Арены",
  check_guard: "разобрали спорный чек",
  document: "изменили документы",
  duel: "изменили матч Арены",
  duel_season: "изменили сезон Арены",
  duel_template: "изменили шаблон Арены",
  expense_category: "изменили категории расходов",
  gallery: "изменили галерею",
  gamif_config: "изменили геймификацию",
  hiring: "изменили настройки найма",
  interview: "изменили собеседование",
  lead: "изменили лид",
  onboarding: "отметили обучение новичка",
  onboarding_step: "изменили шаги обучения",
  ops_settings: "изменили системные настройки",
  photo: "проверили фото галереи",
  point_coordinates: "изменили точки города",
  post: "изменили публикацию",
  quick_links: "изменили быстрые ссылки",
  rating: "изменили рейтинг",
  shift_capacity: "изменили норму смен",
  shift_slot: "изменили запись на смену",
  shift_template: "изменили шаблон смен",
  task: "изменили задачу",
};

/** A new one gets its words in `ACTIONS`, or its family in `FAMILIES`, whose words only tell of changes. */
export type AuditAction = keyof typeof ACTIONS | `${keyof typeof FAMILIES}.${string}`;

/**
 * Asked only after `ACTIONS`, for commands without words of their own:
 * `shift_template.cell.delete` reads "удалили запись", though its family would say "изменили
 * шаблон смен". The dot belongs to the ending, so `work_day.shift_delete` does not match here and
 * depends on its entry in `ACTIONS`. No code can end in two of these, so their order does not
 * matter.
 */
const BY_ENDING = { ".delete": "удалили запись", ".create": "создали запись", ".upload": "прикрепили файл" };

/** A mark that money was paid may also be taken off, or say that too much was paid and has come back. */
const MARKS: Readonly<Record<string, { takenOff?: string; returned: string }>> = {
  "payment.mark": { takenOff: "сняли отметку об отправке денег", returned: "отметили возврат отправленных денег" },
  "regional_salary.mark": {
    takenOff: "сняли отметку о выплате регионалу",
    returned: "отметили возврат от регионала",
  },
  "director_salary.mark": {
    takenOff: "сняли отметку о выплате региональному директору",
    returned: "отметили возврат от регионального директора",
  },
  "city_leader_salary.mark": { returned: "отметили возврат от руководителя города" },
};

/**
 * Tells from the two snapshots whether a mark was taken off or lowered. Undefined means that
 * neither holds, or that the action is no mark, and `actionLabel` then goes on to the ordinary
 * words.
 */
function markLabel(code: string, detail: unknown): string | undefined {
  // `wordIn` serves only tables of plain strings, so the own-key test is repeated here for a table
  // of objects.
  const words = Object.hasOwn(MARKS, code) ? MARKS[code] : undefined;
  const { before, after } = asRecord(detail);
  // Without a snapshot of the new state there is no sum to judge by. An event told without its
  // detail stops here and keeps the words for an ordinary mark.
  if (!words || !isRecord(after)) return undefined;
  // Only an explicit null says that the mark was taken off; a field that is absent goes on to the
  // comparison. The test stands first so that null never reaches that comparison.
  // `city_leader_salary.mark` has no `takenOff`, so here it yields undefined and keeps its words
  // from `ACTIONS`.
  if (after.amountMinor === null) return words.takenOff;
  // Any smaller sum counts as money that came back, not only zero: from 90000 to 0, and equally
  // from 90000 to 10000, a city leader's mark reads "отметили возврат от руководителя города". An
  // equal or larger sum gives undefined, and with it "отметили выплату руководителю города".
  return asNumber(after.amountMinor) < asNumber(asRecord(before).amountMinor) ? words.returned : undefined;
}

/**
 * Goes from the most exact words to the most general and stops at the first that fit: marks,
 * decisions on expenses, the code itself, its ending, its family, and at last "изменили данные".
 * It therefore always returns a text. The detail matters only to the first two steps; without it a
 * mark or an approval gets the neutral words of `ACTIONS`.
 */
export function actionLabel(action: unknown, detail?: unknown): string {
  // Unlike the kind in `entityLabel`, the code is neither trimmed nor lowered, so it has to match
  // the tables letter for letter.
  const code = String(action ?? "");
  // Has to come before `ACTIONS`, which holds words for each of the marks too and would tell a
  // withdrawn payment as a payment made.
  const mark = markLabel(code, detail);
  if (mark) return mark;
  if (code === "expense.approval") {
    // The decision may stand in the snapshot `after` or, without one, directly in the detail as
    // `to`. Both are read, and the snapshot goes first.
    const { after, to } = asRecord(detail);
    // If neither is there, `String` gives "undefined", which is no key of `APPROVALS`, and the
    // neutral word from `ACTIONS` is used below. With `to: "rejected"` and no snapshot the result
    // is "отклонили расход".
    const decision = APPROVALS[String(asRecord(after).approval ?? to)];
    if (decision) return decision;
  }
  // Before the family's word, which would tell of a deletion as of a change.
  const byEnding = Object.entries(BY_ENDING).find(([ending]) => code.endsWith(ending))?.[1];
  // The family is the part before the first dot. `document.folder.rename` has no words of its own
  // and no known ending, so "document" gives "изменили документы". `expense` is not among the
  // families, so an expense command that is unknown in every table reads "изменили данные".
  return wordIn(ACTIONS, code) ?? byEnding ?? wordIn(FAMILIES, code.split(".")[0] ?? "") ?? "изменили данные";
}
