// The ways to a notification's record: from the bell, and from a push that was tapped while the page was open or not.
import type { NotificationClickMessage, NotificationItem, ReadableNotification } from "../../contracts/notifications";
import { defineEntry } from "../../lib/define-entry";
import { exchange } from "../../lib/net/api";
import { asRecord, asText, isRecord } from "../../lib/parse";
import { jumpTo } from "./jump";

type Tapped = Pick<NotificationClickMessage, "id" | "route"> & Partial<NotificationClickMessage>;

declare global {
  interface Globals {
    followNotification(notification: ReadableNotification): Promise<void>;
  }
}

/** The parameter counts once: a reload must not jump again. */
function takeLaunchId(): string {
  const address = new URL(location.href);
  const id = address.searchParams.get("notif") ?? "";
  if (!address.searchParams.has("notif")) return "";
  address.searchParams.delete("notif");
  history.replaceState(null, "", address);
  return id;
}

export default defineEntry({
  startsFor: ["manager", "recruiter", "photographer"],
  offers: ["followNotification"],
  mount(host) {
    const { signal, transport } = host;

    /** The tap has read it. The answer says where it leads now, which may have changed since the push. */
    async function readTapped(id: string): Promise<NotificationItem | undefined> {
      if (!id) return undefined;
      try {
        const path = `/api/notifications/${encodeURIComponent(id)}/read`;
        const { response, reply } = await exchange(transport, path, { method: "POST" });
        return response.ok && reply.ok && isRecord(reply.item)
          ? (reply.item as unknown as NotificationItem)
          : undefined;
      } catch {
        return undefined;
      }
    }

    async function followTap({ id, route, entity = "", city = "" }: Tapped): Promise<void> {
      const item = await readTapped(asText(id).trim());
      const blank = { id, kind: "", title: "", body: "", createdAt: "", read: true, group: "" };
      const notification = item ?? { ...blank, linkRoute: route, entityId: entity, city };
      await jumpTo(host, { ...notification, linkRoute: notification.linkRoute || route });
    }

    return {
      followNotification: (notification) => jumpTo(host, notification),
      start() {
        if (globalThis.TarkelNativeShell?.bundled !== true) {
          navigator.serviceWorker?.addEventListener(
            "message",
            ({ data }) => {
              if (asRecord(data).type === "notification-click") void followTap(data);
            },
            { signal },
          );
        }
        const id = takeLaunchId();
        if (id) return followTap({ id, route: location.hash.replace("#", "") });
      },
    };
  },
});
