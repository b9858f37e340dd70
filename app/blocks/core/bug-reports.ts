import { linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf } from "../untyped";

export function startBugReports(): void {
  const reports = linkModule({
    name: "TarkelBugReports",
    file: "bug-reports",
    load: "start",
    publishReady: true,
    bridge: forwardWords("getState escapeHtml readJsonSafe showToast currentCity"),
  });
  exposeUntyped(
    operationsOf(reports, {
      binder: "bindBugReport",
      effects: "_bugShotFromFile renderBugShots bugReportAddFiles openBugReport submitBugReport",
      texts: "bugReportAppVersion bugReportRoute",
    }),
  );
}
