// PLACEHOLDER
export function startPortalShell(): void {}
