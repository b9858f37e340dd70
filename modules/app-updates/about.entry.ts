// The settings' tab «Обновления»: what runs on this device, what is newer, and whether the backup route works from here.
import type { Html } from "../../contracts/html";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { CONNECTED_WIDGETS_KEY, installedAppv, isApkApp, isIosDevice, isStandaloneApp } from "../../lib/installed-app";
import { asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { buttonHtml } from "../../lib/screen/look/controls";
import { panelHtml } from "../../lib/screen/look/panels";
import { WEB_VERSION } from "../../lib/settings";
import { readStored } from "../../lib/storage";
import { apkUpdateHref, canUseAppUpdater } from "./android-package";
import { applyWebUpdate } from "./apply";
import { createBackupRoute } from "./backup-route";
import { createChangelog } from "./changelog";
import { type Published, readPublished } from "./published";
import "./about.css";

/**
 * Makes the function known to the code that calls it through the shared globals; the entry below
 * offers it under the same name.
 */
declare global {
  interface Globals {
    /** Reads and draws the tab's pane. The settings' page must be there. */
    renderAboutPane(): Promise<true | undefined>;
  }
}

/**
 * The value is markup and not text, because a version stands beside its coloured standing.
 */
type Row = [label: string, value: Html];

/**
 * The Android package is tested for first, and a page that does not run as an installed app counts
 * as a browser, even on an iPhone.
 */
function platformName(): string {
  if (isApkApp()) return "Android-приложение";
  if (!isStandaloneApp()) return "Браузер";
  return isIosDevice() ? "iPhone (на экране «Домой»)" : "Приложение";
}

export default defineEntry({
  offers: ["renderAboutPane"],
  mount(host) {
    // The pane's element is looked up once, at mounting, and every paint goes into it.
    const { aboutPaneBody } = findElements({ aboutPaneBody: "element" });
    // Both parts get paint itself, so a change in either redraws the whole pane. They may be given
    // it before its definition because function declarations are hoisted.
    const backupRoute = createBackupRoute(host, paint);
    const changelog = createChangelog(host, paint);
    // Undefined until the first answer. During a later check the earlier answer stays, so the
    // versions do not vanish from view.
    let published: Published | undefined;
    // Number of the latest check; an answer to an earlier one is thrown away.
    let newestRead = 0;
    let isReading = false;

    /** How the running version stands to the newest one; 0 when nobody could say which that is. */
    function standingHtml(running: number, newest = 0, name = String(newest)): Html {
      // With 120 running, a newest of 125 shows the arrow, while 120 or 118 counts as up to date.
      // A newest of 0 falls through to the last line, which tells a check under way from a failed
      // one.
      if (newest > running) return html`<b class="tone-info">→ ${typed(name)} новее</b>`;
      if (newest) return html`<span class="tone-good">· актуальна</span>`;
      return isReading ? html`<span>· проверяю</span>` : html`<span class="tone-warn">· проверка не удалась</span>`;
    }

    function rows(): Row[] {
      // 0 when the build is not known, and then the row for the app is either left out or, inside
      // the Android app, explains itself.
      const installed = installedAppv();
      const list: Row[] = [
        ["Платформа", html`${platformName()}`],
        ["Версия интерфейса", html`${WEB_VERSION} ${standingHtml(WEB_VERSION, published?.web)}`],
      ];
      if (installed) {
        // The published name describes the published build only. Any other installed build is
        // shown by its number, so it does not carry a name that is not its own.
        const isNewest = published?.apk === installed;
        const name = isNewest ? typed(published?.apkName ?? "") : html`<span>сборка ${installed}</span>`;
        list.push(["Версия приложения", html`${name} ${standingHtml(installed, published?.apk, published?.apkName)}`]);
      } else if (isApkApp()) {
        const newest = published?.apkName && html` · <b class="tone-info">свежая: ${typed(published.apkName)}</b>`;
        list.push(["Версия приложения", html`<span>определится после перезапуска приложения</span>${newest}`]);
      }
      return list;
    }

    const isWebNewer = () => published !== undefined && published.web > WEB_VERSION;
    // The test for more than 0 matters: an unknown build is 0, and any published one would look
    // newer than that.
    const isApkNewer = () => installedAppv() > 0 && published !== undefined && published.apk > installedAppv();

    function packageHtml({ apkHref, apkSha256, isApkUpdateOn }: Published): Html {
      // One tap needs all three: the published switch, a checksum to put in the link and a device
      // that can run the updater. If one is lacking, there is only the plain download.
      const isInOneTap = isApkUpdateOn && apkSha256 !== "" && canUseAppUpdater();
      // The web update has the first claim on the main look, so the package's link takes it only
      // when the interface is current.
      const look = isApkNewer() && !isWebNewer() ? "btn btn-main" : "btn";
      if (!isInOneTap) return html`<a class="${look}" href="${apkHref}" download>Скачать приложение (Android)</a>`;
      return html`<a class="${look}" href="${apkUpdateHref(apkHref, apkSha256)}">Обновить приложение (в один тап)</a>
        <a class="btn btn-quiet" href="${apkHref}" download>Скачать APK напрямую</a>`;
    }

    function versionHtml(): Html {
      return panelHtml({
        title: "Обновления и версия",
        icon: "refresh-cw",
        body: html`<dl class="about-rows">${rows().map(([label, value]) => html`<dt>${label}</dt><dd>${value}</dd>`)}${
          published?.notes &&
          html`<dt class="about-notes">Что нового</dt><dd class="about-notes">${published.notes}</dd>`
        }</dl>
          <div class="toolbar">
            ${buttonHtml({ label: "Проверить обновления", marks: { "data-about-check": true } })}
            ${isWebNewer() && buttonHtml({ label: "Обновить сейчас", kind: "main", marks: { "data-about-apply": true } })}
            ${published?.apkHref && packageHtml(published)}
            ${isIosDevice() && !isStandaloneApp() && buttonHtml({ label: "Как поставить на iPhone", kind: "main", marks: { "data-about-iphone": true } })}
          </div>`,
      });
    }

    // Three outcomes: outside the Android app only a caption, then the button to connect again, or
    // the one to connect for the first time.
    function connectionHtml(): Html {
      if (!isApkApp())
        return html`<p class="caption">Подключение виджетов доступно в приложении Tarkel CRM на Android.</p>`;
      const connected = readStored(CONNECTED_WIDGETS_KEY);
      // The stored mark counts if it is "1" or this profile's id, so another account's mark still
      // offers connecting. The first test keeps an absent mark from matching a profile without an
      // id.
      const isConnected = Boolean(connected) && ["1", asText(host.state.profile?.id)].includes(connected ?? "");
      const marks = { "data-connect-widgets": true };
      return isConnected
        ? html`<p class="caption">Подключение этого аккаунта запрашивалось. Добавь виджет: долгое нажатие по рабочему столу → Виджеты → Tarkel CRM.</p>
            <div class="toolbar">${buttonHtml({ label: "Подключить заново", marks })}</div>`
        : html`<p class="caption">Аккаунт подключается только по твоему нажатию.</p>
            <div class="toolbar">${buttonHtml({ label: "Подключить виджеты", kind: isWebNewer() || isApkNewer() ? undefined : "main", marks })}</div>`;
    }

    // Draws the whole pane from what is held now and reads nothing, so it can be called at any
    // time and as often as needed.
    function paint(): void {
      const widgets = panelHtml({
        title: "Виджеты на телефон",
        icon: "layout-grid",
        body: html`<p>Касса дня, города и собесы прямо на рабочем столе Android — обновляются сами, без открытия приложения.</p>${connectionHtml()}`,
      });
      const panels = [versionHtml(), backupRoute.cardHtml(), widgets, changelog.cardHtml()];
      patch(aboutPaneBody, html`<div class="settings-columns">${panels}</div>`);
    }

    // Paints twice: at once, with the check marked as under way, and again with the answer.
    // Opening the tab and the button for a new check both come here.
    async function renderAboutPane(): Promise<true> {
      const read = ++newestRead;
      isReading = true;
      void changelog.load();
      paint();
      // Not awaited, so the route's check and the read of versions run side by side.
      backupRoute.checkIfOld();
      const answer = await readPublished(host);
      // Press the button twice and the first call holds 1 while newestRead is 2. Its answer is
      // dropped without touching isReading, which belongs to the second call.
      if (read !== newestRead) return true;
      published = answer;
      isReading = false;
      paint();
      return true;
    }

    // Bound once to the pane's element and not to the buttons, which are drawn anew by paint.
    bindActions(host, aboutPaneBody, {
      click: {
        "about-check"() {
          host.toast("Проверяю…");
          return renderAboutPane();
        },
        "about-apply": () => applyWebUpdate(host),
        "about-iphone": () => globals.showIosInstallSheet(),
        "connect-widgets": () => globals.openWidgetSetup(),
        "bs-route-check": () => backupRoute.check(),
        "bs-route-copy": () => backupRoute.copyLink(),
        "hist-tab": (tab) => changelog.show(tab),
      },
    });
    return { renderAboutPane };
  },
});
