/**
 * Gives the shared distances, corner radii and avatar size, in density-independent points.
 */
export const spacing = { xs: 4, sm: 8, md: 12, lg: 16, xl: 24, xxl: 32, radius: 12 } as const;
export const radius = { sm: 10, md: 12, lg: 16, pill: 999 } as const;
export const avatarSize = { row: 56 } as const;
