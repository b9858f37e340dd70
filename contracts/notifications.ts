// The feed behind the bell, its settings, pushes and registrations: what the page and the server agree on.

export type NotificationSection = "active" | "important" | "system";

/** The hour's takings of the rouble cities together, for the sound at the turn of the hour. */
export interface HourlyCash {
  version: 1;
  scope: "all";
  currencyCode: "RUB";
  /** The profile's numeric `id`. */
  recipientUid: number;
  /** That of the notification itself: "digest:hourly:all:<uid>:<bucket>". */
  entityId: string;
  /** The hour that ended, "YYYY-MM-DDTHH". */
  bucket: string;
  /** Kopecks, above 0. */
  amountMinor: number;
  /** ISO 8601 with "Z". */
  windowEndUtc: string;
}

/** One notification as the server sends it. */
export interface NotificationItem {
  id: string;
  /** "expense_pending", "shift_closed"; a new one may appear at any time. */
  kind: string;
  title: string;
  /** May have several lines. */
  body: string;
  /** In lower case; empty for what concerns no single city. */
  city: string;
  /** The record that it is about: "reg:15", "check-delivery:7", "task:42:assign"; empty for none. */
  entityId: string;
  /** The screen that shows it; empty for none. */
  linkRoute: string;
  /** The workday that shows the record, where it is not the day of the message. */
  businessDate?: string;
  /** UTC, "YYYY-MM-DD HH:MM:SS". */
  createdAt: string;
  read: boolean;
  /** "active" puts the entry under «Требует действия»; any other value says nothing. */
  group: string;
  hourlyCash?: HourlyCash;
}

/** The delivery that an alert reports. */
export interface DeliveryIncidentRef {
  /** Digits, or empty. */
  id: string;
  city: string;
  /** "YYYY-MM-DD", or empty. */
  businessDate: string;
  /** "vk", "telegram", or the alert's own type. */
  source: string;
}

/** An item that a person can read, with what the page has found out about it. */
export interface ReadableNotification extends NotificationItem {
  deliveryIncident?: DeliveryIncidentRef;
}

/** An entry of the panel: one notification, or several that were merged. */
export interface NotificationEntry extends ReadableNotification {
  /** The entry's own id first. */
  notificationIds: string[];
  notificationCount: number;
  groupUnread: number;
}

/** GET /api/notifications?limit=50: newest first. Unread ones that require action are never cut off. */
export interface NotificationsReply {
  ok: true;
  items: NotificationItem[];
  /** Of all the person's notifications, also those that are not in the list. */
  unread_count: number;
}

/** POST /api/notifications/:id/read */
export interface NotificationReadReply {
  ok: true;
  item: NotificationItem;
}

/** POST /api/notifications/read-all?upTo=: the newest that the person was shown. Later ones stay unread. */
export interface NotificationsReadAllReply {
  ok: true;
  unread_count: number;
}

// Settings

export interface NotificationChannels {
  kind: string;
  /** In the bell. */
  inApp: boolean;
  push: boolean;
}

export interface NotificationPrefItem extends NotificationChannels {
  label: string;
}

/** Times are "HH:MM" of the person's first city. */
export interface NotificationExtras {
  quietHours: { enabled: boolean; from: string; to: string };
  dailyDigest: { enabled: boolean; time: string };
  /** Null: any shortfall counts. */
  belowPlanAlert: { enabled: boolean; threshold: number | null };
}

/**
 * GET /api/notifications/prefs, and the answer to POST with `prefs: [{ kind, inApp, push }]`. Like the writes of the extras
 * and of the roles' presets it names in `changed` ("task.push", "quietHours.from") what was chosen: the rest may be older
 * than what another device has set.
 */
export interface NotificationPrefsReply {
  ok: true;
  items: NotificationPrefItem[];
  extras: NotificationExtras;
  /** Whose preset applies until the person chooses: "Менеджер". */
  roleLabel: string;
}

/** POST /api/notifications/extras with `{ extras, changed }`, the extras whole. */
export interface NotificationExtrasReply {
  ok: true;
  extras: NotificationExtras;
}

export interface NotificationRolePreset {
  role: string;
  label: string;
  items: NotificationPrefItem[];
}

/** GET /api/notifications/role-defaults, and the answer to POST with `{ role, prefs, changed }`. */
export interface NotificationRolesReply {
  ok: true;
  roles: NotificationRolePreset[];
}

export interface TemplatePlaceholder {
  /** Latin letters and "_"; stands in a text as "{name}". */
  name: string;
  label: string;
  hint: string;
}

export interface NotificationTemplate {
  key: string;
  kind: string;
  label: string;
  title: string;
  /** Lines are parted by "\n". */
  body: string;
  /** Differs from the factory text. */
  isCustom: boolean;
  placeholders: TemplatePlaceholder[];
  /** An example value per placeholder. */
  sample: Record<string, string>;
}

/** GET /api/notifications/templates, and the answer to POST with `{ key, title, body, before }`; both empty: the factory text. */
export interface NotificationTemplatesReply {
  ok: true;
  items: NotificationTemplate[];
}

// Pushes

/** The routing identity of one installation of the Android app. It holds no credential. */
export interface PushDeviceRecord {
  protocol: 1;
  /** 32 hexadecimal digits in lower case. */
  id: string;
  epoch: number;
}

/** GET /api/push/vapid-key */
export interface PushKeyReply {
  ok: true;
  available: boolean;
  /** base64url; empty when no push can be sent. */
  publicKey: string;
}

export interface PushSubscribeReply {
  ok: true;
  /** Only when a device was sent. False: it was switched off and stays so until `activate`. */
  deviceEnabled?: boolean;
}

/** What the service worker gets, as JSON. */
export interface PushMessage {
  id: string;
  kind: string;
  title: string;
  body: string;
  /** Without "#"; empty for none. */
  route: string;
  entity: string;
  city: string;
}

/** What the service worker posts to an open page when a push is tapped. */
export interface NotificationClickMessage {
  type: "notification-click";
  id: string;
  route: string;
  entity: string;
  city: string;
}

// Registrations

export type RegistrationStatus = "pending" | "approved" | "rejected";

/** Somebody who asks to be let in as a photographer. */
export interface Registration {
  /** The notification's entity is "reg:" and this id. */
  id: string;
  city: string;
  cityTitle: string;
  fullName: string;
  phone: string;
  telegram: string;
  /** The person's own words; may be empty. */
  comment: string;
  status: RegistrationStatus;
  /** UTC, "YYYY-MM-DD HH:MM:SS". */
  createdAt: string;
  /** Empty while pending. */
  decidedAt: string;
  decidedBy: string;
  /** The employee that an approval made or joined; empty otherwise. */
  employeeId: string;
  /** False for who may not decide it. Where it is left out, the server judges the attempt. */
  canDecide?: boolean;
}

/** GET /api/registrations: of all the caller's cities, newest first. */
export interface RegistrationsReply {
  ok: true;
  items: Registration[];
  counts: Record<RegistrationStatus, number>;
}

/** POST /api/registrations/:id/approve and /reject. A second decision is refused with 409. */
export interface RegistrationDecisionReply {
  ok: true;
  registration: Registration;
  /** Approved: attached to the card that already had this phone. */
  reused?: boolean;
}
