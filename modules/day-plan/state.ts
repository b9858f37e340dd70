// The one open editor: what the views paint from and the engine moves on.
import type {
  DayPlan,
  DayPlanBaseline,
  DayPlanCommand,
  DayPlanOptions,
  DayPlanRosterRow,
  ReplacementPreview,
} from "../../contracts/day-plan";
import type { Host } from "../../contracts/host";
import type { ExpectedActor } from "../../contracts/offline-operations";
import { cityFacts } from "../../lib/domain/city";
import { cityOperationalDateIso } from "../../lib/domain/dates";
import type { Change } from "../../lib/screen/theirs";
import { currentActorKey } from "./options";
import { planWriteReady } from "./saved-copy";

/** The plan as the server will compare it, and the person it was leased to. */
export interface Baseline {
  offlineCurrent: DayPlanBaseline | null;
  offlineActor: ExpectedActor | null;
}

/** What was typed into one row, the city's form ("city") or the comment ("summary") and is not confirmed yet. */
export interface DayPlanDraft extends Baseline {
  /** By field name, as typed. */
  values: Record<string, string>;
  rowRevision?: number;
  businessDayRevision?: number;
  /** The record's own texts as the person has seen them: what differs from them by now is a colleague's. */
  shown?: Record<string, string>;
  /** Whether the end follows the start; not decided until one of them is typed. */
  autoEnd?: boolean;
}

/** The one command that is on its way. */
export interface DayPlanPending extends Baseline {
  /** A draft's key, or the name of a one-off command. */
  id: string;
  /** The draft as it was when the command was built. */
  draft?: DayPlanDraft;
  body: DayPlanCommand;
  /** It was handed to the outbox and may reach the server whatever happens here. */
  durableAttempt?: boolean;
  queued?: boolean;
}

export interface PlanFailure {
  id: string;
  message: string;
  /** The field at fault. */
  inputName?: string;
}

export interface DayPlanReplacement {
  rowId: string;
  query: string;
  amount: string;
  reason: string;
  employeeId: string;
  sequence: number;
  loading: boolean;
  preview: ReplacementPreview | null;
  error: string;
}

export interface PlanDirectory {
  people: { id: string; name: string }[];
  points: string[];
  /** By a point's name, that name with its aliases. */
  pointSearch: Map<string, string>;
  /** By each name of a point in lower case. */
  mainNames: Map<string, string>;
  canManagePoints: boolean;
}

interface PointPicker {
  id: string;
  query: string;
  /** -1 while nothing is highlighted. */
  index: number;
}

export interface PlanWeatherDay {
  date: string;
  low: number;
  high: number;
  precipitation: number | null;
  wind: number | null;
  symbol: string;
}

export interface PlanWeather {
  status: "loading" | "ready" | "unavailable" | "error";
  day?: PlanWeatherDay;
}

interface CalculationPreview {
  team: number;
  pd: number;
  total: number;
  planRevision: number;
  pdCount: number;
}

/** What the engine asks of the views, so that it imports none of them. */
export interface PlanView {
  render(state: DayPlanEditorState): void;
  /** Brings labels, figures and lists up to date, also under a focused field. */
  syncStatus(state: DayPlanEditorState): void;
  /** Selects a row and leads the person into it. */
  enterRow(state: DayPlanEditorState, id: string): void;
  syncViewport(state: DayPlanEditorState): void;
}

export interface DayPlanEditorState {
  readonly host: Host;
  readonly dialog: HTMLDialogElement;
  /** The dialog's only child; every paint goes here. */
  readonly surface: HTMLElement;
  readonly view: PlanView;
  /** Aborted when the dialog closes or another plan takes this one's place. */
  readonly life: AbortController;
  options: DayPlanOptions;
  /** As the server acknowledged it; null until the first read. */
  plan: DayPlan | null;
  /** Until the plan is first painted. */
  opening: boolean;

  // Saving
  drafts: Map<string, DayPlanDraft>;
  /** Drafts that wait for a correction and are not sent. */
  errors: Map<string, PlanFailure>;
  pending: DayPlanPending | null;
  /** A command that the server refused, for as long as its entry lies in the outbox. */
  refused: DayPlanPending | null;
  failure: PlanFailure | null;
  conflict: boolean;
  /** What the server holds instead, once it has been read. */
  theirs: { plan: DayPlan; change: Change } | null;
  running: Promise<boolean> | null;
  /** Ends the refresh of the sources, which takes the lane too: nobody who leaves waits for that. */
  refresh?: AbortController;
  timer?: ReturnType<typeof setTimeout>;

  /** This editor's share of the device's record, as it last read or wrote it. */
  storedText: string | null;

  // Why it may be read-only
  workdayBlocked: boolean;
  workdayError: string;
  accessDenied: boolean;
  approvalReadStale: boolean;

  /** Pressed while something was unsaved: it goes out once the server holds the plan that stood there. */
  approvalAsked: boolean | null;

  // What is open
  /** The warning line above the plan. */
  cardError: string;
  closePrompt: boolean;
  /** A row's id, or empty. */
  deletePrompt: string;
  replacement: DayPlanReplacement | null;
  calculationConfirm: CalculationPreview | null;
  pointPicker: PointPicker | null;
  addOpen: boolean;
  search: string;
  planExpanded: boolean;
  guidanceExpanded: boolean;
  pointsExpanded: boolean;
  /** Rows whose details, and whose comment, are shown. */
  details: Set<string>;
  comments: Set<string>;

  // Side reads
  directory: PlanDirectory | null;
  directoryLoading: boolean;
  directoryError: string;
  directoryGeneration: number;
  pointsLoading: boolean;
  pointsError: string;
  pointsLoadedAt: number;
  pointsGeneration: number;
  weather: PlanWeather;
  weatherGeneration: number;

  // Painting under a person's hands
  composing: boolean;
  pointerActive: boolean;
  deferredRender: boolean;
  renderTimer?: ReturnType<typeof setTimeout>;
  revealedFailure: PlanFailure | null;
  focusAfterRemoval: boolean;

  // The phone's editor of one row
  /** The selected row's id, or empty. */
  mobileRow: string;
  rosterScrollTop: number;
  viewportBaseline: number;
}

export type EditorPlace = Pick<DayPlanEditorState, "host" | "dialog" | "surface" | "view">;

export function mobile(): boolean {
  return matchMedia("(max-width: 620px)").matches;
}

export function newEditor(place: EditorPlace, options: DayPlanOptions): DayPlanEditorState {
  return {
    ...place,
    life: new AbortController(),
    options,
    plan: null,
    opening: true,
    drafts: new Map(),
    errors: new Map(),
    pending: null,
    refused: null,
    failure: null,
    conflict: false,
    theirs: null,
    running: null,
    storedText: null,
    workdayBlocked: false,
    workdayError: "",
    accessDenied: false,
    approvalReadStale: false,
    approvalAsked: null,
    cardError: "",
    closePrompt: false,
    deletePrompt: "",
    replacement: null,
    calculationConfirm: null,
    pointPicker: null,
    addOpen: false,
    search: "",
    planExpanded: !mobile() || options.focus === "city-plan",
    guidanceExpanded: false,
    pointsExpanded: false,
    details: new Set(),
    comments: new Set(),
    directory: null,
    directoryLoading: false,
    directoryError: "",
    directoryGeneration: 0,
    pointsLoading: false,
    pointsError: "",
    pointsLoadedAt: 0,
    pointsGeneration: 0,
    weather: { status: "loading" },
    weatherGeneration: 0,
    composing: false,
    pointerActive: false,
    deferredRender: false,
    revealedFailure: null,
    focusAfterRemoval: false,
    mobileRow: "",
    rosterScrollTop: 0,
    viewportBaseline: 0,
  };
}

/** It is the editor that the open dialog shows. */
export function isCurrent(state: DayPlanEditorState): boolean {
  return !state.life.signal.aborted && state.dialog.open;
}

export function isSameActor(state: DayPlanEditorState): boolean {
  return state.options.actorKey === currentActorKey();
}

/** The city's running day, also in an editor that has stood open since yesterday: what its plan says of it is as old as the plan. */
export function runningDay({ host, options, plan }: DayPlanEditorState): string {
  const today = cityOperationalDateIso(cityFacts(host.state.cities, options.city).timezone);
  const known = plan?.workflow.operationalDate ?? "";
  return known && today > known ? today : known;
}

/** The day itself still takes changes, whoever is asking. */
export function isDayOpen({ header, workflow }: DayPlan): boolean {
  return !header.dayClosed && !workflow.frozen && workflow.phase !== "history";
}

export function editable(state: DayPlanEditorState, plan = state.plan): boolean {
  if (!plan || state.workdayBlocked || state.accessDenied || !planWriteReady(plan)) return false;
  return plan.workflow.enabled && plan.capabilities.canEdit && isDayOpen(plan);
}

/** Something that the server has not confirmed would be left behind. */
export function hasUnconfirmed(state: DayPlanEditorState): boolean {
  const { pending, failure, drafts, replacement, approvalAsked } = state;
  return Boolean(pending || failure || drafts.size || replacement || approvalAsked !== null);
}

const ADDITION = "add:";

/** Somebody who is to join the roster is a draft of their own, so the next can be picked before the server has answered. */
export const additionKey = (employeeId: string) => ADDITION + employeeId;
export const isAddition = (id: string) => id.startsWith(ADDITION);

function rowToCome(id: string, { values }: DayPlanDraft): DayPlanRosterRow {
  const { employeeId = "", employeeName: name = "" } = values;
  const noIds = { candidateId: "", interviewAttemptId: "" };
  return {
    id,
    revision: 0,
    person: { employeeId, ...noIds, displayName: name, fullName: name, name, levelCode: "", levelLabel: "" },
    roleKind: "employee",
    plannedStartLocal: "",
    plannedEndLocal: "",
    locationName: "",
    targets: { minimumMinor: 0 },
    automaticStatus: { code: "not_started", label: "Добавляется в состав" },
    outcome: null,
    mentor: null,
    note: "",
    risk: { level: "none", reason: "" },
    actual: {
      started: false,
      workShiftId: null,
      workShiftIds: [],
      matchStatus: "none",
      revenueMinor: 0,
      checksCount: 0,
    },
    historicalHint: { averageMinor: null, exits: 0 },
    sourceState: { needsReview: false, label: "", targetDate: "" },
    academyReadiness: null,
  };
}

/** With those at its end who are still on their way, so that their hours, point and sum can be planned at once. */
export function rosterOf({ plan, drafts }: DayPlanEditorState): DayPlanRosterRow[] {
  const coming = [...drafts].filter(([id]) => isAddition(id)).map(([id, draft]) => rowToCome(id, draft));
  return [...(plan?.roster ?? []), ...coming];
}

export function rowOf(state: DayPlanEditorState, id: string): DayPlanRosterRow | undefined {
  return rosterOf(state).find((row) => row.id === id);
}

/** The draft over the record; an emptied field counts as typed. */
export function rowValue(state: DayPlanEditorState, row: DayPlanRosterRow, field: string, fallback: string): string {
  return state.drafts.get(row.id)?.values[field] ?? fallback;
}

/** 0 to 999, or null for a text that is no such count. */
export function pdCountValue(state: DayPlanEditorState): number | null {
  const text = (state.drafts.get("city")?.values.pdCount ?? String(state.plan?.calculation.pd.count ?? 0)).trim();
  return /^\d{0,3}$/.test(text) ? Number(text) : null;
}

export function pointOptions({ directory, pointPicker }: DayPlanEditorState): string[] {
  const query = (pointPicker?.query ?? "").trim().toLocaleLowerCase("ru");
  const fits = (name: string) => (directory?.pointSearch.get(name) ?? name).toLocaleLowerCase("ru").includes(query);
  return directory?.points.filter(fits) ?? [];
}

export function nextMobileRow(state: DayPlanEditorState, id: string): DayPlanRosterRow | null {
  const roster = rosterOf(state);
  const place = roster.findIndex((row) => row.id === id);
  return place < 0 ? null : (roster.slice(place + 1).find((row) => row.outcome !== "replaced") ?? null);
}
