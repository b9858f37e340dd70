// PLACEHOLDER
export function startQuickLinks(): void {}
