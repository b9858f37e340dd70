/** The messages that candidates get, and what an administrator sets about them. */
import type { SmsState } from "./hiring";

export type SmsTemplateKind = "confirmation" | "reminder";
export type SmsKind = SmsTemplateKind | "manual" | "test";

export type SmsTemplates = Record<`${SmsTemplateKind}Template`, string>;

/** Of the whole network. The provider's token is never sent back. */
export interface HiringSmsConfig extends SmsTemplates {
  enabled: boolean;
  notifyOwner: boolean;
  naming: string;
  lowBalanceRub: number;
  tokenConfigured: boolean;
  active: boolean;
  /** A test was delivered under this sender's name and token. */
  providerReady: boolean;
  apiReady: boolean;
  providerWarning: string;
  lastBalance: number | null;
}

/** An empty text stands for the network's. */
export interface SmsCitySettings extends SmsTemplates {
  enabled: boolean;
  managerName: string;
  managerPhone: string;
  confirmationEnabled: boolean;
  reminderEnabled: boolean;
  /** How long before an early meeting its reminder leaves. The others leave at 09:00. */
  reminderMinutes: number;
}

export interface HiringSmsCity extends SmsCitySettings {
  code: string;
  title: string;
  configured: boolean;
  active: boolean;
}

export interface HiringSmsLogItem {
  id: string;
  cityCode: string;
  city: string;
  candidate: string;
  /** Masked. */
  phone: string;
  kind: SmsKind;
  state: SmsState;
  error: string;
}

export interface HiringSmsSettings {
  ok: true;
  config: HiringSmsConfig;
  cities: HiringSmsCity[];
  /** Newest first. */
  items: HiringSmsLogItem[];
}
