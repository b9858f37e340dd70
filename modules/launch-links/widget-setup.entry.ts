// Hands the signed-in account to the Android app's widgets. The server gives a link that works once; the person's own tap
// passes it on.
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { paintText } from "../../lib/dom/paint";
import { profileKey } from "../../lib/domain/profile-key";
import { CONNECTED_WIDGETS_KEY, installedAppv, isApkApp } from "../../lib/installed-app";
import { accepted, exchange } from "../../lib/net/api";
import { profileIn } from "../../lib/net/confirmed-profile";
import { asText } from "../../lib/parse";
import { createModal } from "../../lib/screen/modal";
import { writeStored } from "../../lib/storage";
import { isWidgetLink } from "./widget-link";

declare global {
  interface Globals {
    /** False where no app could take the account over. */
    openWidgetSetup(): Promise<boolean | undefined>;
  }
}

/** One opening of the dialog: for one account, and for one link. */
interface Setup {
  /**
   * The profile key taken when the dialog opened. Later steps compare it with the key of the
   * profile then in state.
   */
  actor: string;
  /**
   * Aborted when the dialog closes, which carries the cancellation to both requests made for this
   * opening.
   */
  life: AbortController;
}

const FIRST_VERSION_WITH_WIDGETS = 7;
const PROFILE_LIMIT_MS = 8000;
const TOKEN_LIMIT_MS = 10_000;
const UNCONFIRMED = "Аккаунт или подключение не подтверждены. Проверь сеть и повтори.";
const UNANSWERED =
  "Ответ на запрос не подтверждён. Повторного запроса не будет. Закрой окно и проверь подключение перед новой попыткой.";

/**
 * One opening runs in a fixed order: openWidgetSetup records a setup, connect confirms the account
 * and then asks for a link, and transfer lets the person's tap follow it. The steps share only the
 * setup variable.
 */
export default defineEntry({
  offers: ["openWidgetSetup"],
  mount(host) {
    const { state, transport } = host;
    const { widgetSetupDialog, widgetSetupStatus, widgetSetupConnect, widgetSetupTransfer } = findElements({
      widgetSetupDialog: "dialog",
      widgetSetupStatus: "element",
      widgetSetupConnect: "button",
      widgetSetupTransfer: "a",
    });
    let setup: Setup | undefined;
    // A halted boot gives null, which equals no stored key, so isCurrent then fails for any setup.
    const actor = () => (state.bootHalted ? null : profileKey(state.profile));
    // Compares the object as well as the account. After closing and reopening, an answer meant for
    // the earlier opening fails here even if the same person is signed in.
    const isCurrent = (asked: Setup) => asked === setup && asked.actor === actor();
    const say = (text: string) => void paintText(widgetSetupStatus, text);

    const modal = createModal(host, widgetSetupDialog, {
      closed() {
        // Abort first, then forget the setup: a connect still waiting finds itself out of date and
        // leaves the dialog alone. Removing the href keeps a link from outliving its opening.
        setup?.life.abort();
        setup = undefined;
        widgetSetupTransfer.removeAttribute("href");
      },
    });

    /** Another tab may have signed somebody else in since this page started. */
    async function isStillSignedIn({ actor: expected, life }: Setup): Promise<boolean> {
      // With no-store the browser's HTTP cache is passed over, since a cached profile could be the
      // one from before another tab's sign-in.
      const init = { cache: "no-store", signal: life.signal } as const;
      const answer = await exchange(transport, "/api/me", init, PROFILE_LIMIT_MS).catch(() => undefined);
      return profileKey(answer && profileIn(answer)) === expected;
    }

    // Answers an empty string when the exchange fails, the link is absent or isWidgetLink refuses
    // it. The call to accepted stands outside the inner catch, so connect catches whatever it
    // throws.
    async function requestLink({ life }: Setup): Promise<string> {
      const init = { method: "POST", signal: life.signal };
      const answer = await exchange(transport, "/api/widget/token", init, TOKEN_LIMIT_MS).catch(() => undefined);
      const link = answer && asText(accepted(answer, "").link);
      return link && isWidgetLink(link) ? link : "";
    }

    async function connect(): Promise<void> {
      // Kept in a local because setup may be cleared or replaced during either await.
      const asked = setup;
      if (!asked || !isCurrent(asked)) return;
      // Switched off before the first await, so a second click cannot start a second request for a
      // link.
      widgetSetupConnect.disabled = true;
      say("Готовлю подключение…");
      const isConfirmed = await isStillSignedIn(asked);
      // Returns without touching the controls: they may already belong to a newer opening that has
      // reset them.
      if (!isCurrent(asked)) return;
      if (!isConfirmed) {
        say(UNCONFIRMED);
        // No link has been asked for at this point, so trying again is harmless.
        widgetSetupConnect.disabled = false;
        return;
      }
      const link = await requestLink(asked).catch(() => "");
      if (!isCurrent(asked)) return;
      // The button stays off: the server may have made a link whose answer was lost.
      if (!link) return say(UNANSWERED);
      widgetSetupTransfer.href = link;
      widgetSetupTransfer.hidden = false;
      widgetSetupConnect.hidden = true;
      say("Нажми «Передать аккаунт приложению», чтобы завершить подключение.");
    }

    function transfer(event: Event): void {
      // The account can change between receiving the link and the tap. Preventing the default
      // action stops the browser from following the link.
      if (!setup || !isCurrent(setup)) {
        event.preventDefault();
        modal.close();
        return;
      }
      writeStored(CONNECTED_WIDGETS_KEY, asText(state.profile?.id));
      say("После передачи аккаунта добавь виджет или вернись к его настройке.");
    }

    const { signal } = host;
    widgetSetupConnect.addEventListener("click", () => void connect(), { signal });
    widgetSetupTransfer.addEventListener("click", transfer, { signal });

    return {
      async openWidgetSetup() {
        const owner = actor();
        if (!owner || !isApkApp()) return false;
        // With a reported 6 the advice is to update. A version of 0 is also below 7 and lands
        // here, but gets the advice to reopen the app.
        if (installedAppv() < FIRST_VERSION_WITH_WIDGETS) {
          // The app names its version when it starts.
          const advice = installedAppv()
            ? "Обнови приложение: эта версия не умеет показывать виджеты"
            : "Закрой приложение, открой его снова и повтори";
          host.toast(advice, "warn");
          return false;
        }
        // A dialog already open keeps its setup; a new one would make the running connect out of
        // date.
        if (modal.isOpen()) return true;
        setup = { actor: owner, life: new AbortController() };
        // Undoes what the previous opening left behind, such as a disabled or hidden connect
        // button.
        widgetSetupConnect.disabled = false;
        widgetSetupConnect.hidden = false;
        widgetSetupTransfer.hidden = true;
        say("");
        modal.open();
        return true;
      },
    };
  },
});
