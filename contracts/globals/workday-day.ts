import type { AddonCorrectionItem, AddonShift } from "../addons";
import type { DeliveryIncident } from "../check-delivery";
import type { PhotographerChecksTotal } from "../checks";
import type { Html } from "../html";
import type { WorkdayRow } from "../workday";

declare module "../state" {
  interface AppState {
    /** The period that range mode shows; it outlives the mode. */
    rangeFrom: string;
    rangeTo: string;
    /** The last close after which the next day's plan was offered. */
    _nextPlanPromptKey?: string;
  }
}

declare global {
  interface Globals {
    /** Wires the controls around the shift cards; once, when the profile is known. */
    setupDayControls(): void;

    // The business date
    setInitialDate(): void;
    syncBusinessDateToCityTz(): void;
    /**
     * The one way to change the date. On `today` it settles pending writes first and then loads the new day;
     * elsewhere the date has changed when the call returns. False: refused (the person was told why), no real
     * date, or overtaken by a newer choice.
     */
    openBusinessDate(date: string): Promise<boolean>;

    // Closing and reopening the day
    closeShift(): Promise<void>;
    reopenShift(): Promise<void>;
    updateDayStatusBadge(status: string | null | undefined, storedShifts: number): void;
    setCloseButtonClosed(closed: boolean): void;
    notifyDayClosedOnce(): void;

    // The day's finance and its receipts
    updateFinanceMetrics(): void;
    renderWorkdayRegionalSalary(): void;
    renderWorkdayReceipt(): void;
    loadWorkdayReceipts(city: string): Promise<void>;
    handleWorkdayReceiptClick(event: Event): void;

    // Checks against takings, and checks that wait for a decision
    renderCheckDeliveryAttention(): void;
    /** Reads the day's checks from the state, where the checks board has put them by then. */
    renderChecksMismatch(byPhotographer?: readonly PhotographerChecksTotal[]): void;
    refreshRevenueChecksBadges(): void;
    bindChecksBoardOnce(): void;
    handleChecksBoardClick(event: Event): Promise<unknown>;
    openCheckDeliveryPreview(id: number | string, city: string): Promise<boolean>;
    openCheckDeliveryIncident(incident: DeliveryIncident): Promise<boolean>;

    // Add-on sales
    addonShiftData(row: WorkdayRow): AddonShift;
    addonWorkdaySectionHtml(row: WorkdayRow): Html;
    changeAddonIssue(rowId: string, productId: string, delta: number | string, button?: Element): Promise<void>;
    openAddonCorrection(saleId: string): void;
    /** The cabinet's sale dialog shares the correction dialog's lines and total. */
    addonDialogItems(containerId: string): AddonCorrectionItem[];
    renderAddonDialogTotal(containerId: string, targetId: string): void;

    // A manager's own shift as a photographer
    wirePhotographerDialog(): void;
    openPhotographerDialog(): void;
    loadPhotographerShift(city: string): Promise<void>;
    punchPhotographerCheck(): Promise<void>;

    // A period instead of one day
    loadWorkRange(): Promise<void>;
    exitRangeMode(): void;

    // Presence
    setupPresence(): void;
    startPresence(): void;
    presenceTouch(): void;
    renderWorkdayEditingLocks(): void;

    /** The offline shell's start. */
    pwaInit(): void;
  }
}
