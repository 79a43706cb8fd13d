/** What a screen suggests to write after a failure: room for the user's own words, then the details. */
export function supportBodyAbout(details: string): string {
  const paragraph = (text: string, mark?: "italic" | "bold") => ({
    type: "paragraph",
    content: [{ type: "text", ...(mark && { marks: [{ type: mark }] }), text }],
  });
  return JSON.stringify({
    type: "doc",
    content: [
      { type: "paragraph" },
      paragraph("You can add more context above.", "italic"),
      { type: "horizontalRule" },
      paragraph("Error details", "bold"),
      paragraph(details),
    ],
  });
}
