/*
 * Publishes the stock and employee tables as globals, together with two stock functions,
 * `invThreshold` and `lowStock`. The inventory script receives these stock tables and `lowStock`
 * through its bridge, by the same names.
 */
import { EMP_LEVEL_MAP, EMP_LEVELS, EMP_STATUS_MAP, EMP_STATUSES } from "../../../lib/domain/staff-tables";
import * as stock from "../../../lib/domain/stock-tables";
import { exposeUntyped } from "../untyped";

export function startInventoryEmployeeConfig(): void {
  const { INV_CATEGORIES, INV_CATEGORY_MAP, INV_STATUSES, INV_STATUS_MAP } = stock;
  const { INV_LOW_THRESHOLDS, INV_LOW_DEFAULT, invThreshold, lowStock } = stock;
  exposeUntyped({ INV_CATEGORIES, INV_CATEGORY_MAP, INV_STATUSES, INV_STATUS_MAP });
  exposeUntyped({ INV_LOW_THRESHOLDS, INV_LOW_DEFAULT, invThreshold, lowStock });
  exposeUntyped({ EMP_LEVELS, EMP_LEVEL_MAP, EMP_STATUSES, EMP_STATUS_MAP });
}
