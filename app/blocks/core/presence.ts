// PLACEHOLDER
export function startPresence(): void {}
