/** The card of a step, its tail, and the frame around what the step points at. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import IconButton from "@mui/material/IconButton";
import { useTheme } from "@mui/material/styles";
import { useId, useLayoutEffect, useRef } from "react";
import { track } from "../../../shell/analytics";
import { MinimalistIcon } from "../../../shell/icons";
import { getZelvantiTourVisual } from "./colours";
import { TourHighlightFrame } from "./highlight-frame";
import { type Place, usePlace } from "./place";
import { NET_WORTH_WELCOME_TOUR_STEPS as STEPS } from "./steps";

/**
 * `index` must lie inside STEPS, since both components below read `STEPS[...]!` without a check.
 * NetWorthWelcomeTour sees to that: it starts at 0 and adds one only while `index + 1 <
 * STEPS.length`.
 */
interface StepCardProps {
  index: number;
  /**
   * On the last step this ends the tour instead of moving on.
   */
  onNext(): void;
  /**
   * Only asks: the tour puts a confirmation over the card, which keeps its step in case the answer
   * is no.
   */
  onSkip(): void;
}

/**
 * The outer box stays mounted from step to step, so a new `left` and `top` make it glide to the
 * next target, and its fade-in runs just once. What is inside gets a new key with each step and is
 * built afresh.
 */
export function StepCard(props: StepCardProps) {
  const { target } = STEPS[props.index]!;
  const box = useRef<HTMLDivElement>(null);
  // Null as long as there is no place for the card. The box is laid out even then, only invisible,
  // so it has a size that can be measured through the ref; with `display: none` it would have
  // none.
  const place = usePlace(box, target, props.onNext);
  // The second value keeps a margin in narrow windows: at 320px a card with a target is 288px
  // wide, 16px from either edge if centred, and one without a target is 272px.
  const width = target ? "min(300px, 100vw - 32px)" : "min(440px, 100vw - 48px)";
  return (
    <>
      {target && place?.frame && <TourHighlightFrame box={place.frame} radius={target.radius} />}
      <Box
        ref={box}
        style={{ left: place?.left, top: place?.top }}
        sx={{
          position: "fixed",
          width,
          visibility: place ? "visible" : "hidden",
          transition: "left 0.28s ease, top 0.28s ease",
          "@keyframes appear": { from: { opacity: 0 } },
          animation: "appear 0.28s ease",
        }}
      >
        {/* Each one is a new dialog, so that a screen reader reads it out. */}
        <ZelvantiTourTooltip key={props.index} {...props} isShown={place !== null} />
        {place?.tail && <Tail {...place.tail} />}
      </Box>
    </>
  );
}

function ZelvantiTourTooltip({
  index,
  isShown,
  onNext,
  onSkip,
}: StepCardProps & { isShown: boolean }) {
  const colours = getZelvantiTourVisual(useTheme());
  const { slug, title, content, next, target } = STEPS[index]!;
  // True of the welcome and closing steps, which get larger type, more padding and no dots.
  const isCentred = !target;
  const id = useId();
  const nextButton = useRef<HTMLButtonElement>(null);
  // A hidden button can't take the focus, so this waits for `isShown`. The key in StepCard mounts
  // a new button for each step, so the effect also runs when the card goes straight from one place
  // to the next. Without `preventScroll`, a card too tall for the window could scroll down to its
  // button, past the title.
  useLayoutEffect(() => {
    if (isShown) nextButton.current?.focus({ preventScroll: true });
  }, [isShown]);

  return (
    <Box
      role="dialog"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-content`}
      sx={{
        maxHeight: "calc(100vh - 16px)",
        overflow: "auto",
        p: isCentred ? 3 : 2,
        borderRadius: "12px",
        border: `1px solid ${colours.cardBorder}`,
        backgroundColor: colours.cardBg,
        boxShadow: colours.cardShadow,
        color: colours.body,
        fontSize: isCentred ? 15 : 13,
        lineHeight: isCentred ? 1.6 : 1.55,
      }}
    >
      <Box sx={{ display: "flex", alignItems: "flex-start", gap: 1, mb: 1 }}>
        <Box
          component="h2"
          id={`${id}-title`}
          sx={{
            flex: 1,
            m: 0,
            color: colours.title,
            fontSize: isCentred ? 20 : 14,
            fontWeight: 600,
            lineHeight: 1.3,
          }}
        >
          {title}
        </Box>
        <IconButton
          aria-label="Close tour"
          size="small"
          onClick={onSkip}
          sx={{ mt: "-5px", mr: "-5px", color: colours.body }}
        >
          <MinimalistIcon name="x" size="sm" />
        </IconButton>
      </Box>
      <div id={`${id}-content`}>{content}</div>
      <Box sx={{ display: "flex", alignItems: "center", gap: 1, mt: isCentred ? 3 : 2 }}>
        {!isCentred && <ProgressDots current={index} />}
        <Box sx={{ flex: 1 }} />
        {index === 0 && (
          <Button
            variant="text"
            onClick={onSkip}
            sx={{
              color: colours.body,
              fontSize: 14,
              "&:hover": { backgroundColor: colours.accentMuted },
            }}
          >
            Skip
          </Button>
        )}
        <Button
          ref={nextButton}
          variant="contained"
          size={isCentred ? "medium" : "small"}
          // Whoever holds the key down would be through the tour without having read it.
          onKeyDown={(event) => {
            // The browser clicks a focused button on each repeated keydown of Enter, and every
            // step focuses its own button. The first press still counts. Space clicks on release,
            // so it needs no such check.
            if (event.repeat && event.key === "Enter") event.preventDefault();
          }}
          onClick={() => {
            // Comes before `onNext` and names the step being left: going on from the second step
            // records "sync".
            track("networth_tour_primary_clicked", { step: slug });
            onNext();
          }}
          sx={{
            color: colours.buttonText,
            backgroundColor: colours.accent,
            fontSize: isCentred ? 14 : 13,
            "&:hover": { backgroundColor: colours.accentHover },
          }}
        >
          {next}
        </Button>
      </Box>
    </Box>
  );
}

/**
 * Counts all the steps, also the centred ones that show no dots. The first dots to be seen are
 * therefore those of index 1, "Step 2 of 7": one full dot, a long one for the current step and
 * five faint ones.
 */
function ProgressDots({ current }: { current: number }) {
  const { accent, muted } = getZelvantiTourVisual(useTheme());
  return (
    <Box
      role="img"
      aria-label={`Step ${current + 1} of ${STEPS.length}`}
      sx={{ display: "flex", gap: "4.8px" }}
    >
      {STEPS.map(({ slug }, index) => (
        <Box
          key={slug}
          sx={{
            width: index === current ? 16 : 6,
            height: 6,
            borderRadius: "3px",
            backgroundColor: index <= current ? accent : muted,
            opacity: index <= current ? 1 : 0.35,
            "@keyframes grow": { from: { width: 6 } },
            animation: index === current ? "grow 0.2s ease" : undefined,
          }}
        />
      ))}
    </Box>
  );
}

/** Half of a square that stands on its corner looks out of the card. */
function Tail({ side, offset }: NonNullable<Place["tail"]>) {
  const { cardBg, cardBorder } = getZelvantiTourVisual(useTheme());
  // Drawn on two edges only, those that meet in the corner that `clipPath` keeps. That corner
  // becomes the tip.
  const border = `1px solid ${cardBorder}`;
  return (
    <Box
      aria-hidden
      // Over the card's border, which would cut it off.
      style={side === "left" ? { left: 1, top: offset } : { left: offset, [side]: 1 }}
      sx={{
        position: "absolute",
        width: 14,
        height: 14,
        borderTop: border,
        borderLeft: border,
        backgroundColor: cardBg,
        pointerEvents: "none",
        clipPath: "polygon(0 0, 100% 0, 0 100%)",
        transform: TURNS[side],
      }}
    />
  );
}

/**
 * The tip is the square's upper left corner: -45 degrees turn it to the left, 45 up and 225 down.
 * The shift is written first so that it follows the card's axes and not the turned ones; it puts
 * the square's centre on the edge. For `bottom` it goes down, because Tail then sets the distance
 * from the lower edge. Tail also uses `top` and `bottom` as names of style properties, so these
 * keys can't be renamed freely.
 */
const TURNS = {
  left: "translate(-50%, -50%) rotate(-45deg)",
  top: "translate(-50%, -50%) rotate(45deg)",
  bottom: "translate(-50%, 50%) rotate(225deg)",
};
