/*
 * Turns a recurring rule into the choices a form makes by buttons, changes those choices, and
 * joins them with the field values into the body to send. A change never alters the choice it was
 * given, so a caller can keep an earlier one to compare with. The city a command belongs to is
 * worked out from the finished body and the choice together.
 */
import type {
  RuleAssigneeMode,
  RuleSchedule,
  TaskPriority,
  TaskRecurringRule,
  TaskRuleBody,
} from "../../../contracts/tasks";

/** What the form of a rule chooses by its buttons. The rest stands in its fields. */
export interface RuleChoice {
  schedule_kind: RuleSchedule;
  schedule_days: readonly number[];
  assignee_mode: RuleAssigneeMode;
  assignee: { id: string; name: string; city: string } | undefined;
  priority: TaskPriority;
}

interface RuleFields {
  title: string;
  descr: string;
  due_time: string;
  need_photo: boolean;
  city_code: string;
  checklist: readonly { text: string }[];
}

/**
 * Without a rule this gives the defaults of a new one. The assignee's city is taken from the rule,
 * because the rule carries it beside the assignee.
 */
export function choiceOf(rule: TaskRecurringRule | undefined): RuleChoice {
  const { assignee, city = "" } = rule ?? {};
  return {
    schedule_kind: rule?.schedule_kind ?? "weekly",
    schedule_days: rule?.schedule_days ?? [],
    assignee_mode: rule?.assignee_mode ?? "employee",
    assignee: assignee ? { id: assignee.id, name: assignee.name, city } : undefined,
    priority: rule?.priority ?? "normal",
  };
}

/** A weekday's number and a day of the month mean different things. */
export function withKind(choice: RuleChoice, schedule_kind: RuleSchedule): RuleChoice {
  return choice.schedule_kind === schedule_kind ? choice : { ...choice, schedule_kind, schedule_days: [] };
}

/**
 * Compares as numbers, since the default sort would put 10 before 2, and returns a new array.
 */
const inOrder = (days: readonly number[]) => days.toSorted((one, other) => one - other);

/**
 * Toggles a day: 3 on [1, 5] gives [1, 3, 5], and 5 on that gives [1, 3].
 */
export function withDay(choice: RuleChoice, day: number): RuleChoice {
  const { schedule_days: days } = choice;
  return {
    ...choice,
    schedule_days: days.includes(day) ? days.filter((each) => each !== day) : inOrder([...days, day]),
  };
}

export function ruleBody(fields: RuleFields, choice: RuleChoice): TaskRuleBody {
  const { city_code, checklist, ...texts } = fields;
  const { schedule_kind, schedule_days, assignee_mode, assignee, priority } = choice;
  // The body carries either the assignee's id or the city code, never both, whatever the form
  // still holds for the other mode.
  return {
    ...texts,
    schedule_kind,
    assignee_mode,
    priority,
    schedule_days: [...schedule_days],
    checklist: checklist.map(({ text }) => text),
    ...(assignee_mode === "employee" ? { assignee_employee_id: assignee?.id } : { city_code }),
  };
}

/** Whose lease the command of a new rule stands on. */
export function cityOfRule({ city_code = "" }: TaskRuleBody, { assignee }: RuleChoice): string {
  return city_code || (assignee?.city ?? "");
}
