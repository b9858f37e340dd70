/*
 * Adds the account security functions to the shared `Globals` interface by declaration merging, so
 * callers get checked types; nothing here exists at run time.
 */
import type { SecuritySessionItem, SignInFacts } from "../account-security";
import type { Html } from "../html";

/**
 * Allowed only inside a module. The imports above make this file one, so it needs no `export {}`.
 */
declare global {
  interface Globals {
    bindAccountSecurityEvents(): void;
    openSecurityDialog(): void;
    switchSecurityTab(name: string): void;

    loadPasskeys(): Promise<void>;
    addPasskey(): Promise<void>;
    deletePasskey(credentialId: string): Promise<void>;

    loadSecuritySessions(): Promise<void>;
    loadSecurityLogins(): Promise<void>;
    /**
     * `button` is optional, so an implementation has to work without one.
     */
    revokeSession(sessionId: string, button?: HTMLElement): Promise<void>;
    /** Ends the caller's own other sessions, also for an administrator who sees everybody's. */
    revokeAllSessions(): Promise<void>;
    revocableOwnSessions(rows: readonly SecuritySessionItem[]): SecuritySessionItem[];
    updateRevokeAllButton(rows: readonly SecuritySessionItem[]): void;

    /**
     * This and the next two accept a missing value and must still return a string.
     */
    deviceLabel(userAgent?: string): string;
    securityWhen(stamp?: string): string;
    roleLabelShort(role?: string): string;
    securityAvatar(row: SignInFacts): Html;
    securitySessionCard(row: SecuritySessionItem, view: { isAdmin: boolean }): Html;
  }
}
