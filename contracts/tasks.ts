import type { OfflineCapabilityLease } from "./offline-operations";
import type { OfflineTask, TaskAction } from "./offline-resources";

export type TaskStatus = "new" | "in_progress" | "review" | "done" | "cancelled";
export type TaskPriority = "normal" | "important" | "urgent";

export interface TaskPerson {
  id: string;
  name: string;
  /** A ready image address. */
  avatar?: string;
}

export interface TaskFile {
  url: string;
  /** Those of "image/" are pictures, the rest are documents. */
  mime: string;
  name: string;
}

export interface TaskCheck {
  text: string;
  done: 0 | 1;
}

/** Missing texts are empty, never absent, so that an edit finds only what was changed. */
export interface TaskRecord extends Omit<OfflineTask, "checklist"> {
  /** Positive. The page reads it back from attributes, so ids are compared as text. */
  id: number;
  title: string;
  /** One that was made from a chat message ends with the line "Источник: " and the message's link. */
  descr: string;
  status: TaskStatus;
  priority: TaskPriority;
  /** "YYYY-MM-DD", or empty. */
  due_date: string;
  /** "HH:MM", or empty. */
  due_time: string;
  /** Past its date and time in the city's own zone. Only the server says so. */
  overdue: boolean;
  need_photo: boolean;
  assignee: TaskPerson | null;
  author_name: string;
  city: string;
  city_title: string;
  photos: TaskFile[];
  checklist: TaskCheck[];
  checklist_total: number;
  checklist_done: number;
  /** Shared by the tasks that were given to several people at once. */
  group_key: string | null;
  group_total: number;
  /** Closed members. */
  group_done: number;
  /** Of the rule that made the task. */
  recurring_id?: number;
  /** On tasks that the system made by itself. */
  auto_key?: string;
  /** Why it was last returned. */
  last_comment: string;
  created_at: string;
  taken_at?: string;
  submitted_at?: string;
  done_at?: string;
  /** Changes with every event of the timeline, and with nothing else. */
  updated_at: string;
  /** All that the caller may do in this status; "upload" stands only beside "attach". */
  offlineActions: (TaskAction | "upload")[];
  offlineProtocol: 2;
  offlineBaseline: string;
  offlineTaskExtensions: 3;
  offlineEditFields: string[];
  /** What a deletion or a reminder sends as its `current`. */
  _offlineCurrent: unknown;
}

export interface TaskCounts {
  all: number;
  active: number;
  overdue: number;
  review: number;
  /** Overdue or in review, each task once. */
  attention: number;
  /** Closed. */
  done: number;
}

/** Leases stand beside the rows, never in them: one that is renewed there would repaint an unchanged list. */
export interface TaskLeases {
  /** For "personal". */
  offlineOperations: OfflineCapabilityLease;
  /** For each city of the caller. */
  offlineCityCapabilities: OfflineCapabilityLease[];
}

export interface TaskListReply extends TaskLeases {
  ok: true;
  tasks: TaskRecord[];
  counts: TaskCounts;
  offlineTask: object;
}

/** Of a photographer. */
export type OwnTasksReply = Omit<TaskListReply, "counts">;

export interface TaskReply {
  ok: true;
  task: TaskRecord;
  /** On a reminder that was not sent, because the last one is less than an hour old. */
  throttled?: boolean;
}

export type TaskEventKind =
  "created" | "take" | "submit" | "return" | "done" | "comment" | "edited" | "nudge" | "cancel" | "attach" | "reassign";

export interface TaskEvent {
  kind: TaskEventKind;
  actor_name: string;
  comment: string;
  created_at: string;
}

export interface TaskEventsReply {
  ok: true;
  /** Oldest first. */
  events: TaskEvent[];
}

/** Somebody who may be given tasks. */
export interface TaskAssigneeTarget {
  id: string;
  name: string;
  city: string;
  role: string;
}

export interface TaskAssigneesReply {
  ok: true;
  targets: TaskAssigneeTarget[];
  offlineCreateProtocol: 1;
  offlineCreateFilesProtocol: 3;
  offlineActor: object;
  offlineExpiresAt: number;
}

/** One task is made for each assignee. The outbox adds the stamps of its protocol, and the files. */
export interface TaskCreateBody {
  title: string;
  descr: string;
  due_date: string;
  due_time: string;
  priority: TaskPriority;
  need_photo: boolean;
  /** 1 to 30, in the order in which they were picked. */
  assignee_employee_ids: string[];
  /** Their cities, each once, sorted. */
  expectedCities: string[];
  attachment_ids: [];
  checklist: string[];
  clientKey: string;
}

export interface TaskCreateReply {
  ok: true;
  /** One for each assignee, in the same order. */
  ids: number[];
  /** Null for a single task. */
  group_key: string | null;
}

/** Only the fields given are changed. `checklist` replaces the whole list. */
export interface TaskEditBody {
  title?: string;
  descr?: string;
  due_date?: string;
  due_time?: string;
  priority?: TaskPriority;
  need_photo?: boolean;
  checklist?: TaskCheck[];
}

export interface TaskActionFields {
  take: object;
  submit: { photo_ids?: string[]; comment?: string };
  done: object;
  return: { comment: string };
  cancel: { comment?: string };
  reassign: { assignee_employee_id: string };
  comment: { comment: string; client_key?: string };
  check: { index: number; done: boolean };
  attach: { photo_ids: string[] };
  nudge: object;
}

export interface TaskUploadReply {
  ok: true;
  /** For a later `photo_ids`. */
  id: string;
}

export type RuleSchedule = "weekly" | "monthly";
export type RuleAssigneeMode = "employee" | "city_lead";

/** A new rule or template also answers its `id`. */
export interface TaskRuleReply {
  ok: true;
  rule: TaskRecurringRule;
}

export interface TaskRecurringRule {
  id: number;
  title: string;
  descr: string;
  schedule_kind: RuleSchedule;
  /** 1 (Monday) to 7, or 1 to 31, where 31 is the month's last day. Rising. */
  schedule_days: number[];
  /** "HH:MM", or empty. */
  due_time: string;
  assignee_mode: RuleAssigneeMode;
  /** Null where the city's leader gets the tasks. */
  assignee: TaskPerson | null;
  city: string;
  priority: TaskPriority;
  need_photo: boolean;
  checklist: { text: string }[];
  enabled: boolean;
  /** Who gets its tasks as things are. Null when that person or the city's leader has left: then it makes none. */
  holder?: TaskPerson | null;
  _offlineCurrent: unknown;
}

/** Always whole, but for the switch, which sends `enabled` alone. */
export interface TaskRuleBody {
  title: string;
  descr: string;
  assignee_mode: RuleAssigneeMode;
  schedule_kind: RuleSchedule;
  schedule_days: number[];
  due_time: string;
  priority: TaskPriority;
  need_photo: boolean;
  checklist: string[];
  /** In the mode "employee". */
  assignee_employee_id?: string;
  /** In the mode "city_lead". */
  city_code?: string;
}

export interface TaskRulesReply extends TaskLeases {
  ok: true;
  rules: TaskRecurringRule[];
}

/** Shared by all managers. */
export interface TaskTemplate {
  id: number;
  title: string;
  descr: string;
  priority: TaskPriority;
  need_photo: boolean;
  checklist: { text: string }[];
  _offlineCurrent: unknown;
}

export interface TaskTemplateReply {
  ok: true;
  template: TaskTemplate;
}

export type TaskTemplateBody = Pick<TaskTemplate, "title" | "descr" | "priority" | "need_photo"> & {
  checklist: string[];
};

export interface TaskTemplatesReply extends TaskLeases {
  ok: true;
  templates: TaskTemplate[];
}
