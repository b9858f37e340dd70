/*
 * Links the inventory script, which also covers equipment and stock audits, and publishes its
 * operations as one facade group. The script imports nothing from the app here: functions reach it
 * as forwarders, and the category, status and threshold tables as live globals. Those tables are
 * published by two other starters in this folder, one for stock and one for equipment, so the
 * names must stay the same in both places.
 */
import { exposeFacades, linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf, withLiveGlobals } from "../untyped";

/**
 * `equipmentMatchesSearch` is listed because it comes from this module. Its counterpart
 * `inventoryMatchesSearch` travels the other way, from the app into the bridge, and so must not be
 * listed here as well.
 */
const OPERATIONS = {
  effects: `setInventorySection renderInventoryAccessButton renderInventoryAccessSettings loadInventoryAccessStatus
    toggleInventoryAccess handleInventoryAccessSettingsClick loadInventory renderInventoryFilters
    recomputeInvTotals renderInventory saveInventoryPatch adjustInventoryQty changeInventoryStatus
    openInvRepairDialog fillInventorySelects openInventoryDialog submitInventory handleInventoryAction
    loadEquipment renderEquipmentFilters renderEquipment fillEquipmentSelects openEquipmentDialog
    submitEquipment fillEquipEmployeeSelect openEquipmentIssueDialog submitEquipmentIssue returnEquipment
    handleEquipmentAction renderInventoryBeta renderInvBetaStock openInvFilesDialog invFilesReload
    _invFileToDataUrl invFilesUpload invaResetUi inbLoadAudit invaReloadAudit invaRenderCard invaStart
    invaRecount invaCheck invaVerdictClick invaDiffSave invaFinish openInvAuditPhotosDialog
    invAuditPhotosReload invAuditPhotosUpload bindInvFilesOnce renderInvBetaEquipment handleInvBetaClick
    handleInvBetaChange saveInventorySerial splitInventoryUnits openInventoryMoveDialog invMoveClampQty
    confirmInventoryMove bindInventoryMoveDialog deleteInventoryItemBeta deleteEquipmentItemBeta`,
  rights: `equipmentMatchesSearch invIsSingleCamera`,
  texts: `inventoryRow equipmentRow inbStockTile inbEqTile inbSearchMeta invGroupNameKey invBetaDisplayCategory
    invBetaDisplayName invSerialTitle inbSerialGroupRow inbSerialUnitRow inbStockRow invaDateRu
    invaMoneyMinor invaCountsHtml invaChecklistHtml invaLineHtml invaHistoryHtml inbEquipRow`,
  values: `inventoryAccessRows inventoryVisible inventorySaveBody equipmentVisible invCategoryRank
    invBetaSortedItems invBetaDisplayQty invBetaSortedDisplay groupInventoryBetaItems invaCollectDrafts`,
};

export function startInventoryModule(): void {
  // Two forwarded names depend on other starters: `lowStock` is published with the stock tables
  // and `inventoryMatchesSearch` with the list search. Both have to be published by the time the
  // script calls them.
  const inventory = linkModule({
    name: "TarkelInventory",
    file: "inventory",
    load: "use",
    ordered: false,
    publishReady: true,
    rejectWith: "Модуль Инвентаризации загрузился без публичного API",
    bridge: withLiveGlobals(
      `state elements liveSyncQuiet _liveSig INV_CATEGORIES INV_CATEGORY_MAP INV_STATUSES INV_STATUS_MAP
        INV_LOW_THRESHOLDS INV_LOW_DEFAULT EQUIP_KINDS EQUIP_KIND_MAP EQUIP_STATUSES EQUIP_STATUS_MAP`,
      forwardWords(`openMediaLightbox currentCity currentCityTitle currentCityTz fetchRetry readJsonSafe liveRenderGate
        liveSig escapeHtml formatMoney pluralize showToast ensureCities cityMonthIso formatCityAutomationDateTime
        formatBusinessDate cityDateIso addDaysIso skeletonHtml askConfirm askDangerAction renderErrorState
        errorStateHtml searchMatch inventoryMatchesSearch lowStock loadTeam layoutSweep makeBlockRail
        openTaskDialogWith withPortalAs`),
    ),
  });
  exposeFacades("inventory", operationsOf(inventory, OPERATIONS));
  // Hands out the loading function itself, not a promise, so nothing is requested by this line.
  exposeUntyped({ loadInventoryModule: inventory.load });
}
