/** By these parts of a page the window can be moved, as by any title bar. */
export const dragRegion = { WebkitAppRegion: "drag", userSelect: "none", cursor: "default" };
export const noDragRegion = { WebkitAppRegion: "no-drag" };
