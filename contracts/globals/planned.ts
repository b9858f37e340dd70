// Names of screens that are not built yet. Until its screen comes, a name is either absent or a block's forwarder
// that does nothing; the screen then moves it into a contract file of its own.

import type { Html } from "../html";

/** What the router, the city switch and the live refresh call on a screen. They rely on no argument or result type. */
export type PlannedScreenCall =
  | "renderSummary"
  | "renderSummaryCities"
  | "loadSummary"
  | "openFinanceReceipts"
  | "sweepTableColumns"
  | "loadDir"
  | "refreshDirLive"
  | "dirbAddMenu"
  | "loadFinance"
  | "applyFinanceView"
  | "openExpenseDialog"
  | "expenseWritesInFlight"
  | "loadPayroll"
  | "loadApprovals"
  | "renderApprovalsBeta"
  | "loadInterviews"
  | "loadLeads"
  | "loadHiringFunnel"
  | "openInterviewDialog"
  | "closeInterviewDialog"
  | "openLeadDialog"
  | "loadTeam"
  | "renderTeamBeta"
  | "loadGoals"
  | "loadShiftBoard"
  | "renderShiftCities"
  | "loadMyDay"
  | "loadDashboard"
  | "loadLiveBoard"
  | "refreshHomeLiveSnapshot"
  | "startLiveBoardPoll"
  | "stopLiveBoardPoll"
  | "renderHomeBeta"
  | "loadAnalysis"
  | "loadCashPaceAnalysis"
  | "loadPoints"
  | "loadStaffAnalysis"
  | "renderAnalysisBeta"
  | "renderAnalysisBetaLab"
  | "renderCashPacePage"
  | "renderPointsBeta"
  | "renderStaffBeta"
  | "destroyPointsBetaMap"
  | "destroyPointsMap"
  | "loadHistory"
  | "loadAuditContext"
  | "loadIntegrityCenter"
  | "refreshIntegrityLive"
  | "loadLeaderboard"
  | "renderLeaderboardBeta"
  | "loadInventory"
  | "loadEquipment"
  | "setInventorySection"
  | "renderInventoryBeta"
  | "openInventoryDialog"
  | "openEquipmentDialog"
  | "openInventoryReport"
  | "loadTasks"
  | "loadPosts"
  | "loadDocuments"
  | "renderDocumentsBeta"
  | "loadAdminCities"
  | "setupRatesAdmin"
  | "syncCurrentCityCountryHints"
  | "setupAcademyAdmin"
  | "setupTokensAdmin"
  | "setupRegAdmin"
  | "loadAccessDelegations"
  | "openEmployeeDialog"
  | "openEmpCardForRow"
  | "bindBugReport"
  | "bindTasks"
  | "bindTgChats"
  | "setupShiftPlanningAdmin"
  | "mountApprovalsScreen"
  | "mountExpensesScreen"
  | "pwaIosInstallHint"
  | "openTaskFromTeamChat"
  | "openLinkedTaskFromTeamChat"
  | "openCRMCardFromTeamChat";

/** What the app's delegated events hand on to the boards. */
type PlannedBoardCall =
  | "currentMonthStr"
  | "downloadSummaryCsv"
  | "downloadSummaryXlsx"
  | "sumbToggleSumMode"
  | "sumbClearSelection"
  | "sumbToggleCell"
  | "sumbExpandAll"
  | "sumbToggleDay"
  | "renderSumbRace"
  | "renderSummaryBeta"
  | "renderSummaryKpis"
  | "handleShipmentClick"
  | "scrollTodayIntoView"
  | "openHomebCityDrill"
  | "setHomebOnShiftLimit"
  | "renderHomebOnShift"
  | "renderHomebAlerts"
  | "renderDir"
  | "renderDirBeta"
  | "renderDirTable"
  | "renderDirbRace"
  | "renderDirbDirExpense"
  | "renderDirbPartners"
  | "renderDirbOpenDrawers"
  | "ensureDirPrev"
  | "editDirExpense"
  | "deleteDirExpense"
  | "dirPartners"
  | "dirbSavePartners"
  | "dirbSaveSettle"
  | "dirbEditSettle"
  | "dirbToggleDay"
  | "mclOpenDialog"
  | "mclReopen"
  | "mclLoad"
  | "mclState"
  | "renderInterviewsBeta"
  | "handleInterviewAction"
  | "renderLeads"
  | "renderLeadsBeta"
  | "handleLeadAction"
  | "sendLeadStatus"
  | "openEmployeeDialog"
  | "openEmployeeAnalytics"
  | "handleTeamAction"
  | "tmbCopyPhones"
  | "ajFlashRow"
  | "aj2HandleClick"
  | "analysisBetaLabRouteActive"
  | "analysisBetaAnyRouteActive"
  | "renderAnalysisBetaActive"
  | "pbToggleMap"
  | "pbStartBind"
  | "pbGotoPoint"
  | "cityRequest"
  | "queueCityOfficeRentSave";

type PlannedScreenCalls = {
  [Name in PlannedScreenCall | PlannedBoardCall]?: { call(...args: unknown[]): unknown }["call"];
};

declare global {
  interface Globals extends PlannedScreenCalls {
    // Summary, director and finance
    regionalSalaryControlFor?(date: string, city: string, amount: number): Html;

    // Hiring, team and shifts

    // Home, analysis and the other boards

    // Offline, notifications, chat and the device
    startBuildWatcher?(): void;
    maybeHandleSharedFiles?(): void;
    handleWidgetDeepLink?(): void;
    apkWidgetAutoConnect?(): void;
  }
}
