import type { TaskStatus } from "../../contracts/tasks";
import { addDaysIso, cityDateIso, cityWallClockToMs } from "../../lib/domain/dates";
import { HOUR_MS } from "../../lib/durations";
import type { Actor, City } from "../ground/world";
import { seededFile } from "../seed/files";
import { holderIdOf } from "./holders";
import type { Assignment, Rule, StoredEvent, Task, Template } from "./records";

const INSPECTION = "Проверить кассу и размен";
const FRAMES = ["Вывезти рамки", "Взять подпись кладовщика"];

interface Sample extends Partial<Pick<Task, "descr" | "priority" | "need_photo" | "due_time" | "autoKey">> {
  title: string;
  /** A place in the city's team. */
  who: number;
  /** Days from today. */
  due: number;
  status?: TaskStatus;
  /** The first `done` of them are ticked. */
  checks?: string[];
  done?: number;
  returned?: string;
  group?: true;
  /** Then it is the leader's. */
  byRule?: true;
}

const HOME_TASKS: Sample[] = [
  {
    title: "Оформить стенд у фонтана",
    descr: "Новые примеры лежат в офисе, в синей папке.",
    who: 0,
    due: 0,
    due_time: "22:00",
    priority: "important",
    checks: ["Забрать примеры", "Повесить свет", "Протереть стекло"],
  },
  {
    title: "Снять витрину после монтажа",
    who: 0,
    due: 1,
    status: "in_progress",
    need_photo: true,
    checks: ["Общий план", "Ценники крупно"],
    done: 1,
  },
  {
    title: "Переснять примеры магнитов",
    who: 0,
    due: 2,
    status: "in_progress",
    returned: "Фон слишком тёмный — сними ближе к окну",
  },
  { title: "Сдать старые рамки на склад", who: 0, due: -2, priority: "urgent", checks: FRAMES },
  { title: "Обновить прайс на точке", who: 0, due: -3, status: "done", need_photo: true },
  {
    title: "Показать новую точку на набережной",
    descr: "Нужны вид с дорожки и место для очереди.",
    who: 1,
    due: 0,
    status: "review",
    need_photo: true,
    checks: ["Вид с дорожки", "Место для очереди"],
    done: 2,
  },
  { title: INSPECTION, who: 1, due: 0, due_time: "22:30", checks: ["Пересчитать размен"], byRule: true },
  { title: "Пройти инструктаж по безопасности", who: 1, due: 5, status: "done", group: true },
  { title: "Пройти инструктаж по безопасности", who: 4, due: 5, group: true },
  { title: "Заказать фотобумагу", who: 2, due: 3, priority: "important" },
  { title: "Пополнить запас бумаги: осталось 40 листов", who: 4, due: 1, autoKey: "paper:low" },
  { title: "Продлить пропуск на набережную", who: 4, due: 20 },
  { title: "Отдать объектив в ремонт", who: 4, due: 4, status: "cancelled" },
];

const USUAL_TASKS: Sample[] = [
  { title: "Отдать объектив в ремонт", who: 0, due: 6, status: "in_progress" },
  { title: "Пересчитать рамки и магниты", who: 1, due: 0, status: "review", need_photo: true },
  { title: "Продлить пропуск на набережную", who: 4, due: -1, status: "in_progress", priority: "important" },
  { title: "Провести стажировку новичка", who: 2, due: -4, status: "done" },
];
const PAPER: Sample = { title: "Заказать фотобумагу", who: 2, due: 3 };

const STEPS: Record<TaskStatus, StoredEvent["kind"][]> = {
  new: [],
  in_progress: ["take"],
  review: ["take", "submit"],
  done: ["take", "submit", "done"],
  cancelled: ["cancel"],
};

function managerOf({ world, seed }: City): Actor {
  const { id, fullName } = seed.terms.leader ?? world.accounts[0] ?? { id: 0, fullName: "" };
  return { id, fullName };
}

const todayOf = ({ world, timezone }: City) => cityDateIso(timezone, new Date(world.startedAt));
const firstIdOf = ({ id }: City) => Number(id) * 100;

function assignment(sample: Omit<Sample, "who" | "due">): Assignment {
  const { title, descr = "", priority = "normal", need_photo = false, checks = [], done = 0 } = sample;
  return {
    title,
    descr,
    priority,
    need_photo,
    checklist: checks.map((text, at) => ({ text, done: at < done ? 1 : 0 })),
  };
}

function seedTask(city: City, sample: Sample, place: number): Task {
  const { who, due, status = "new", due_time = "", autoKey, returned, group, byRule } = sample;
  const author = managerOf(city);
  const person = byRule ? { id: holderIdOf(author), fullName: author.fullName } : city.seed.team[who];
  const createdAt = cityWallClockToMs(addDaysIso(todayOf(city), Math.min(0, due) - 1), "10:00", city.timezone);
  const kinds: StoredEvent["kind"][] = returned ? ["take", "submit", "return"] : STEPS[status];
  const events = (["created", ...kinds] as const).map((kind, step): StoredEvent => {
    const actorName = kind === "take" || kind === "submit" ? (person?.fullName ?? "") : author.fullName;
    return { kind, actorName, comment: kind === "return" ? (returned ?? "") : "", at: createdAt + step * 2 * HOUR_MS };
  });
  const at = (kind: StoredEvent["kind"]) => events.find((event) => event.kind === kind)?.at;
  const date = addDaysIso(todayOf(city), due);
  return {
    ...assignment(sample),
    id: firstIdOf(city) + place + 1,
    city,
    status,
    due_date: date,
    due_time,
    employeeId: person?.id ?? "",
    author,
    groupKey: group && `safety-${city.id}`,
    ruleId: byRule && firstIdOf(city) + 1,
    autoKey,
    files: sample.need_photo && at("submit") ? [seededFile("picture", 1, "Фото", todayOf(city))] : [],
    events,
    createdAt,
    takenAt: at("take"),
    submittedAt: at("submit"),
    doneAt: at("done"),
    changedAt: events.at(-1)?.at ?? createdAt,
    revision: events.length,
    stepRevision: events.length,
    listRevision: 1,
  };
}

export function seedTasks(city: City): Task[] {
  const { index } = city.seed;
  const usual = index % 2 ? USUAL_TASKS : [...USUAL_TASKS, PAPER];
  return (index ? usual : HOME_TASKS).map((sample, place) => seedTask(city, sample, place));
}

/** Only in the home city. Today's task of the first is among the seeded ones. */
export function seedRules(city: City): Rule[] {
  if (city.seed.index) return [];
  const today = todayOf(city);
  const shared = { city, author: managerOf(city), enabled: true, nextDate: addDaysIso(today, 1), revision: 1 };
  const weekday = new Date(today).getUTCDay() || 7;
  return [
    {
      ...assignment({ title: INSPECTION, checks: ["Пересчитать размен"] }),
      ...shared,
      id: firstIdOf(city) + 1,
      schedule_kind: "weekly",
      schedule_days: [weekday],
      due_time: "22:30",
      assignee_mode: "city_lead",
      employeeId: "",
      madeFor: today,
    },
    {
      ...assignment({ title: "Сверить инвентарь точки", need_photo: true }),
      ...shared,
      id: firstIdOf(city) + 2,
      schedule_kind: "monthly",
      schedule_days: [1, 31],
      due_time: "",
      assignee_mode: "employee",
      employeeId: city.seed.team[2]?.id ?? "",
      madeFor: "",
    },
  ];
}

export function seedTemplates(): Template[] {
  const samples: Omit<Sample, "who" | "due">[] = [
    {
      title: "Открыть точку",
      descr: "До первого гостя.",
      need_photo: true,
      checks: ["Собрать стенд", "Проверить принтер", "Разложить магниты"],
    },
    { title: "Обучить новичка", priority: "important", checks: ["Показать кассу", "Снять вместе первую пару"] },
  ];
  return samples.map((sample, place) => ({ ...assignment(sample), id: place + 1 }));
}
