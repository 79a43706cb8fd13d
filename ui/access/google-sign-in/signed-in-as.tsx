import Chip from "@mui/material/Chip";

/** Names the account at hand, on one line however long it is. */
export function SignedInAsControl({ email }: { email: string }) {
  return (
    <Chip
      title={email}
      sx={{ maxWidth: "100%" }}
      label={
        <>
          Signed in as <strong>{email}</strong>
        </>
      }
    />
  );
}
