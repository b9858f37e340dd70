import type { WorkdayRow } from "../../../contracts/workday";
import { FIRST_DAY_LEVEL } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import type { FieldEdit } from "./controls";
import type { EditSteps } from "./edit-steps";

export const OWN_REFERRER = "Сотрудник не может быть своим реферером.";

/** The bonus is the server's to count: it comes back with the acknowledgement. */
function setClaim(row: WorkdayRow, claimed: boolean, referrer = { id: "", full_name: "" }): void {
  row.referral_enabled = claimed && row.status === FIRST_DAY_LEVEL;
  row.referrer_employee_id = referrer.id;
  row.referrer_name = referrer.full_name;
  row.referral_bonus_minor = 0;
  if (row.referral_enabled && !referrer.id) row._referralSelectionPending = true;
  else delete row._referralSelectionPending;
}

export function clearReferral(row: WorkdayRow): void {
  setClaim(row, false);
}

/** A claim is money for somebody, so nothing is sent until it says for whom. */
export function createReferralEdits(context: WorkdayContext, steps: EditSteps) {
  function editReferralBox({ row, control, committed }: FieldEdit): void {
    if (!committed) return;
    const claimed = control instanceof HTMLInputElement && control.checked && row.status === FIRST_DAY_LEVEL;
    const referrer = { id: row.referrer_employee_id.trim(), full_name: row.referrer_name };
    setClaim(row, claimed, claimed ? referrer : undefined);
    if (row._referralSelectionPending) {
      steps.keepOnDevice();
      context.host.toast("Теперь выбери, кто привёл сотрудника.", "info");
    } else {
      steps.commit(row);
    }
    render(context);
  }

  function editReferrer({ row, control, committed }: FieldEdit): void {
    if (!committed) return;
    const chosenId = control.value.trim();
    const referrer = globals.findEmployeeById(chosenId);
    if (chosenId && chosenId === row.employee_id) {
      control.value = row.referrer_employee_id;
      context.host.toast(OWN_REFERRER, "warn");
    } else if (referrer && referrer.status !== "fired") {
      setClaim(row, true, referrer);
      steps.commit(row);
    } else {
      setClaim(row, row.referral_enabled);
      steps.keepOnDevice();
    }
    render(context);
  }

  return { editReferralBox, editReferrer };
}
