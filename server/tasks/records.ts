import type {
  RuleAssigneeMode,
  RuleSchedule,
  TaskCheck,
  TaskEventKind,
  TaskPriority,
  TaskStatus,
} from "../../contracts/tasks";
import type { StoredFile } from "../ground/files";
import { worldRecords } from "../ground/records";
import type { Actor, City, World } from "../ground/world";
import { seedRules, seedTasks, seedTemplates } from "./seed";

/** What somebody is asked to do. Named as on the wire. */
export interface Assignment {
  title: string;
  descr: string;
  priority: TaskPriority;
  need_photo: boolean;
  checklist: TaskCheck[];
}

export interface StoredEvent {
  kind: TaskEventKind;
  actorName: string;
  comment: string;
  at: number;
}

export interface Task extends Assignment {
  id: number;
  city: City;
  status: TaskStatus;
  due_date: string;
  due_time: string;
  /** Empty while nobody has the task. */
  employeeId: string;
  author: Actor;
  groupKey?: string;
  ruleId?: number;
  autoKey?: string;
  files: StoredFile[];
  events: StoredEvent[];
  createdAt: number;
  takenAt?: number;
  submittedAt?: number;
  doneAt?: number;
  remindedAt?: number;
  /** Of the last event, and never the same for two. */
  changedAt: number;
  /** Raised by all that an edit could overwrite: by no comment, file or reminder. */
  revision: number;
  /** The revision since which the task is in this status and with this person. */
  stepRevision: number;
  /** The revision since which the items of its checklist are as they are. */
  listRevision: number;
}

export interface Rule extends Assignment {
  id: number;
  /** Where its tasks are made. */
  city: City;
  author: Actor;
  schedule_kind: RuleSchedule;
  schedule_days: number[];
  due_time: string;
  assignee_mode: RuleAssigneeMode;
  /** Empty where the city's leader gets the tasks. */
  employeeId: string;
  enabled: boolean;
  /** The first date that has not been looked at yet. */
  nextDate: string;
  /** The last date that has its task. */
  madeFor: string;
  revision: number;
}

export interface Template extends Assignment {
  id: number;
}

const ofAllCities =
  <Item>(seed: (city: City) => Item[]) =>
  ({ cities }: World) =>
    cities.flatMap(seed);

export const tasksOf = worldRecords("tasks.tasks", ofAllCities<Task>(seedTasks));
export const rulesOf = worldRecords("tasks.rules", ofAllCities<Rule>(seedRules));
/** Newest first. */
export const templatesOf = worldRecords("tasks.templates", (): Template[] => seedTemplates());

export function tasksIn(city: City): Task[] {
  return tasksOf(city.world).filter((task) => task.city === city);
}

/** Also those from a city that the person has left, unless it is archived: nobody there accepts any more. */
export function tasksOfEmployee(world: World, id: string): Task[] {
  return tasksOf(world).filter(({ employeeId, city }) => employeeId === id && !city.isArchived);
}

export function isClosed({ status }: Pick<Task, "status">): boolean {
  return status === "done" || status === "cancelled";
}

/** Its person has to go on with it; whoever gets it next begins anew. */
export function isReturned({ status, events }: Task): boolean {
  const step = events.findLast(({ kind }) => ["take", "submit", "return"].includes(kind));
  return status === "in_progress" && step?.kind === "return";
}
