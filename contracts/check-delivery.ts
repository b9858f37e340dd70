/** A photographer's message to a bot on its way to becoming a check. Absent texts are empty. */
export interface CheckDeliveryItem {
  id: number;
  city: string;
  employee: string;
  /** In the city's currency; a fraction carries the minor units. */
  amount: number;
  status: string;
  source: string;
  eventAt: string;
  businessDate: string;
  chatId: string;
  messageId: string;
  attempts: number;
  lastAttemptAt: string;
  nextAttemptAt: string;
  /** Set once the event is recorded as a check. */
  checkId: string;
  lastError: string;
  retryBlockedReason: string;
  /** Opaque: goes back with a retry as it came. */
  revision: unknown;
}

export interface SenderIdentity {
  kind: string;
  value: string;
}

/** A bot check that the server keeps out of the money until somebody decides. */
export interface CheckGuardEvent {
  eventKey: string;
  city: string;
  employeeName: string;
  /** The sender as the messenger named them. */
  identityDisplay: string;
  identity: SenderIdentity;
  amount: number;
  reasons: string[];
  channel: string;
  canAct: boolean;
  availableActions: string[];
  /** Set when the check is in the money already and the event is only observed. */
  canonicalCheckId: string;
  blockedUntil: string;
  businessDate: string;
  /** The time of the message, else of its arrival. */
  sourceEventAt: string;
}

export type IncidentGroup = "attention" | "waiting" | "recorded";

/** What a notification or the review dialog names in order to open it. */
export interface DeliveryIncident {
  id?: number | string;
  city?: string;
  businessDate?: string;
  checkId?: string;
  /** Show the event on its workday instead of opening the review dialog. */
  focusOnly?: boolean;
}

declare module "./state" {
  interface AppState {
    _checkDeliveryInbox?: CheckDeliveryItem[];
    _checkGuardInbox?: CheckGuardEvent[];
    _checkGuardSummary?: Record<string, unknown> | null;
  }
}
