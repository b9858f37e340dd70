import type { Html } from "../html";
import type { BlockRail, RailBlock } from "../layout";
import type { DayMetrics, ReferredShift, SalaryRates } from "../salary";
import type { WorkdayRow } from "../workday";
import type { BoardPaintOptions, PlanProgress, TierInfo, WorkdaySaveStatus, WorkdayStripData } from "../workday-view";

declare global {
  interface Globals {
    // Salary previews; the server counts what is paid
    SALARY_RATES_FALLBACK: SalaryRates;
    /** Takes a reply in whole percents. One without `tiers` changes nothing. */
    applySalaryRates(reply: unknown): void;
    /** Never rejects; an answer for a city that is no longer the current one is dropped. */
    hydrateSalaryRates(): Promise<void>;
    calculateSalary(level: string, takings: number): number;
    calculateTraineeSalary(row: { status: string }, takings: number): number;
    calculateReferralBonus(row: ReferredShift, takings: number): number;
    calculateHours(row: { startedAt?: string | null; endedAt?: string | null }): number;
    calculateDayMetrics(): DayMetrics;

    // The save badge and the fields of the cards
    setWorkdaySaveState(status: WorkdaySaveStatus): void;
    retierRow(input: HTMLInputElement): void;
    handleTableClick(event: Event): Promise<void>;
    handleTableKeydown(event: KeyboardEvent): void;
    handleFieldFocus(event: Event): void;
    preserveWorkdayFocus<Result>(repaint: () => Result): Result;
    focusLastWorkdayRow(): void;
    clearWorkdayChecks(): void;
    setupBandEditor(): void;
    applyBandPrefs(): void;
    handleDuelEntryClick(event: Event): Promise<void>;

    // The tiles above the cards
    BETA_STATUS_HUE: Readonly<Record<string, string>>;
    BETA_STRIP_BLOCKS: readonly RailBlock<WorkdayStripData | undefined>[];
    betaStripRail: BlockRail<WorkdayStripData | undefined>;
    workdayFinanceDisplay(data: WorkdayStripData, confirmedText: string): string;
    workdayChecksDisplay(data: WorkdayStripData, confirmedText: string): string;

    // The board. Every painter changes only what differs and leaves a focused field alone.
    renderBetaView(options?: BoardPaintOptions): void;
    renderTable(): void;
    renderMobileCards(): void;
    renderComputedCells(card: Element | null | undefined, row: WorkdayRow): void;
    updateMobileCardLabels(card: Element | null | undefined, row: WorkdayRow): void;
    renderMetrics(): void;
    updateLabels(): void;
    updateHistoryButtons(): void;
    renderWorkdayDuelsPage(): void;
    renderBetaChecks(refreshList?: boolean): void;
    updateBetaRowsChecks(): void;
    updateBetaChecksSubs(): void;
    _startSinceTicker(): void;
    planProgress(takings: number, plan: number): PlanProgress;
    planBarHtml(row: WorkdayRow): Html;
    planColumnHtml(row: WorkdayRow): Html;
    planUnderRowHtml(row: WorkdayRow): Html;
    paintPlanBars(rowId?: string): void;
    renderDayPlanBar(): void;
    revenueTierClass(takings: number): string;
    revTierInfo(takings: number): TierInfo | null;
    paintRevTiles(rowId?: string): void;
    _tintTile(element: HTMLElement, info: TierInfo | null, baseAlpha: number, spanAlpha: number): void;
    betaInitials(name: string | null | undefined): string;
    betaHue(name: string | null | undefined): number;
  }
}
