import { globals } from "../../../lib/globals";
import { linkModule } from "../link";
import { exposeUntyped, forwardTo, forwardWords, operationsOf } from "../untyped";

export function startDirectorFinance(): void {
  const closure = linkModule({
    name: "TarkelDirectorFinance",
    file: "director-finance",
    load: "use",
    publishReady: true,
    rejectWith: "Модуль финансов Дир загрузился без публичного API",
    bridge: {
      ...forwardWords(`getState getElements cityMonthIso monthLabelRu fetchRetry readJsonSafe escapeHtml formatMoney
        showToast selectCity askConfirm`),
      captureReadContext: forwardTo("captureShipmentContext"),
      // No month is closed or reopened unless the director's view says plainly that it may be.
      dirFinanceReadOnly: () => globals.frontendApiFunction("TarkelDirectorView", "dirFinanceReadOnly")?.() !== false,
    },
  });
  exposeUntyped({
    TarkelEnsureDirectorFinance: closure.load,
    ...operationsOf(closure, {
      effects: "mclLoad renderDirbMonthClosure mclOpenDialog mclRenderDialogBody mclConfirmClose mclReopen",
      texts: "mclPrevMonthIso",
      values: "mclMonthOptions mclState",
    }),
  });
}
