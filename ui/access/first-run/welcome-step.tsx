/** The first thing that anybody sees of Zelvanti. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { track } from "../../shell/analytics";
import { APP_CONFIG } from "../../shell/app-config";
import { type IconName, MinimalistIcon } from "../../shell/icons";
import { ExternalLink } from "./external-link";
import { StepPage } from "./step-page";
import type { OnboardingStepProps } from "./step-props";

/**
 * The list is built once, when the module loads, and drawn in this order. Each icon name is also
 * the React key of its list item, so two features must not share an icon: with a second "lock",
 * React would see two items as the same one.
 */
const WELCOME_FEATURES: { icon: IconName; title: string; description: string }[] = [
  {
    icon: "layers",
    title: "All your family's money matters, together.",
    description: "Investments, documents, passwords and notes, side by side.",
  },
  {
    icon: "lock",
    title: "Private by design.",
    description: "Your data is encrypted and stored only on your device and your Google Drive.",
  },
  {
    icon: "globe",
    title: "Access from anywhere.",
    description: "Open your vault in any browser; it stays private.",
  },
];

/**
 * The button is disabled for as long as `loading` is true, so a second press can't call `onSubmit`
 * again while the first is still at work. `tile` is declared further down as a constant, which
 * works because it is read only when the component renders, after the whole module has run.
 */
export function WelcomeStep({ onSubmit, loading }: OnboardingStepProps) {
  const begin = () => {
    // Tracked before `onSubmit` is called, so the event counts the press itself, whatever comes of
    // the submit.
    track("onboarding_get_started");
    // React ignores what a click handler returns, so the button doesn't wait for this result. Only
    // the `loading` prop shows that work is going on.
    return onSubmit();
  };
  const { TERMS, PRIVACY } = APP_CONFIG.URLS;
  return (
    <StepPage title="Welcome to Zelvanti." subhead="The private home for your family's wealth.">
      <Box component="ul" sx={{ listStyle: "none", m: 0, p: 0, display: "grid", gap: 3 }}>
        {WELCOME_FEATURES.map(({ icon, title, description }) => (
          <Box component="li" key={icon} sx={{ display: "flex", gap: 2 }}>
            <Box sx={tile}>
              <MinimalistIcon name={icon} aria-hidden />
            </Box>
            <div>
              <Typography variant="h5" component="p">
                {title}
              </Typography>
              <Typography variant="body2">{description}</Typography>
            </div>
          </Box>
        ))}
      </Box>
      <Button
        variant="contained"
        size="large"
        disabled={loading}
        onClick={begin}
        endIcon={<MinimalistIcon name="arrow-right" size="base" />}
        sx={{ mt: 5, minWidth: 200 }}
      >
        Get Started
      </Button>
      <Typography variant="caption" component="p" sx={{ mt: 2 }}>
        By continuing, you agree to our <ExternalLink href={TERMS}>Terms of Service</ExternalLink>{" "}
        and <ExternalLink href={PRIVACY}>Privacy Policy</ExternalLink>.
      </Typography>
    </StepPage>
  );
}

/**
 * Given to `sx` as a function, so that MUI calls it with the current theme and the colours follow
 * it. Without `flexShrink: 0` a long description in the same row could squeeze the tile below its
 * 44 pixels. The grid with `placeItems` centres the icon.
 */
const tile = ({ custom, palette }: Theme) => ({
  flexShrink: 0,
  width: 44,
  height: 44,
  display: "grid",
  placeItems: "center",
  borderRadius: custom.borderRadius.xl,
  color: palette.text.secondary,
  backgroundColor: custom.config.colors.background.tertiary,
});
