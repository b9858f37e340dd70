import type { CheckItem, CheckSourceMeta, DayChecksEvent, DayChecksSnapshot, RowChecksInfo } from "../checks";
import type { DirectoryRequest, EmployeeRosterEntry } from "../directory";
import type { Html } from "../html";
import type { WorkdayRow } from "../workday";

declare global {
  interface Globals {
    // The day's checks
    /** Paints the checks board and replaces the indexes through which rows find their checks. */
    renderChecksBoard(snapshot: DayChecksSnapshot): void;
    /** A check counts for one row at most, also when its photographer works two shifts. */
    dayChecksInfoForRow(row: WorkdayRow | null | undefined): RowChecksInfo | null;
    /** Newest first, voided ones included. */
    dayCheckItemsForRow(row: WorkdayRow | null | undefined): CheckItem[];
    checkSinceMinutes(time: string | null | undefined): number | null;
    checkSinceBadge(time: string | null | undefined): Html;
    checkSourceMeta(source: string | null | undefined, sourceLabel?: string | null): CheckSourceMeta;
    checkSourceBadgeHtml(source: string | null | undefined, sourceLabel?: string | null, extraClass?: string): Html;
    betaCheckRowHtml(item: CheckItem, withName: boolean): Html;
    renderDayEventRow(event: DayChecksEvent): Html;
    WORKDAY_CHECKS_API: object | undefined;
    TarkelWorkdayChecksReady: Promise<object | undefined>;
    _pluralChecks(count: number): string;
    _nameToks(name: string | null | undefined): Set<string>;

    // The current city's employees, points and cameras
    /** Answers whether the directory may be used only when it was given a `canContinue`. Never rejects. */
    ensureDirectory(request?: DirectoryRequest): Promise<boolean | undefined>;
    findEmployeeById(id: string | number | null | undefined): EmployeeRosterEntry | null;
    findEmployeeByName(name: string | null | undefined): EmployeeRosterEntry | null;
    /** The one working employee with this name, Telegram handle or phone; null for none and for several. */
    findEmployeeByIdentity(text: string | null | undefined): EmployeeRosterEntry | null;
    cameraOptions(): string[];
    normalizeCamera(value: unknown): string;
    rememberCamera(value: unknown): void;
    mobileCameraField(value: string): Html;
    /** The type "time24" gives a text field for "HH:MM"; `list` is the id of a suggestion list. */
    mobileTextField(
      label: string,
      field: string,
      value: string,
      placeholder?: string,
      wide?: boolean,
      type?: string,
      inputMode?: string,
      list?: string,
      extraClass?: string,
    ): Html;
    mobileSelectField(
      label: string,
      field: string,
      value: string,
      options: readonly string[],
      labelOf?: (option: string) => string,
    ): Html;
  }
}
