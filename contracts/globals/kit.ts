import type { Html } from "../html";
import type { Searchable, SearchScope } from "../list-search";
import type { ShipGallery } from "../media";
import type { MotionRuntime } from "../motion";

declare global {
  interface Globals {
    /** Wires the list searches, the preference controls and the viewer. For every role; safe to repeat. */
    startInterfaceKit(): void;
    bindClipboardScreenshotUploads(): void;
    /** Makes the picture the open employee card's pending photo, or says that it cannot be read. */
    resizeEmployeeAvatar(file: File): void | Promise<void>;
    /** Marks the save badge; shows at most one toast in 8 s. */
    reportWorkdaySaveError(message?: string | null): void;

    TARKEL_MOTION_RUNTIME?: MotionRuntime;
    /** `safelyRunTarkelMotion((motion) => motion.acknowledgeSuccess(badge))`. Never throws. */
    safelyRunTarkelMotion(action: (motion: MotionRuntime) => void): void;

    openMediaLightbox(src: string, name?: string): void;
    closeMediaLightbox(): void;
    _shipGallery: ShipGallery | null;

    ruDateFormat(iso: unknown): string;
    ruDateToIso(text: unknown): string | null;
    enhanceDateInput(input: Element | null | undefined): void;
    enhanceDateInputs(root?: ParentNode | null): void;
    initRuDates(): void;

    searchNorm(value: unknown): string;
    searchMatch(query: unknown, fields: readonly unknown[]): boolean;
    leadMatchesSearch(lead: Searchable<"name" | "phone" | "comment" | "source" | "cityName">, query: unknown): boolean;
    employeeMatchesSearch(
      employee: Searchable<"full_name" | "phone" | "telegram" | "level_code">,
      query: unknown,
    ): boolean;
    inventoryMatchesSearch(item: Searchable<"name" | "category" | "serial" | "aliases">, query: unknown): boolean;
    interviewMatchesSearch(interview: Searchable<"name" | "phone" | "cityName">, query: unknown): boolean;
    listSearchEmpty(query: string): Html;
    /** A wait that `resetListSearchInputs` cancels. */
    debounce<Args extends unknown[]>(run: (...args: Args) => void, ms: number): (...args: Args) => void;
    syncSearchClear(scope: SearchScope): void;
    resetListSearchInputs(): void;
    wireListSearch(): void;
  }
}
