/** The registrar's page on which people ask for a statement by e-mail. Its form comes a little late. */
import { page, type Site, type SiteAnswer, type Visit } from "./site";

const PATH = "/Investors/Statements/Consolidated-Account-Statement";

/**
 * The value sits on the outer mat-radio-button and not on the input, so a choice has to be found
 * through that element. The shared name makes the inputs of one group exclude each other.
 */
const choices = (name: string, options: Record<string, string>) =>
  Object.entries(options)
    .map(
      ([value, label]) =>
        `<mat-radio-button value="${value}"><label><input type="radio" name="${name}">${label}</label></mat-radio-button>`,
    )
    .join("");

/**
 * This goes into the page's script as a JSON string and is put in the empty form 200 ms after the
 * script runs, so whoever fills it in must wait for the fields. The submit listener sits on the
 * form itself and therefore works for a button that arrives later.
 */
const FORM = `
  <p>Statement type</p>${choices("type", { summary: "Summary", detailed: "Detailed" })}
  <p>Period</p>${choices("period", { CF: "Current financial year", SP: "Specific period" })}
  <label>From <input formcontrolname="from_date"></label>
  <label>To <input formcontrolname="to_date"></label>
  <p>Folios</p>${choices("folios", { N: "Without zero balance", Y: "With zero balance folios" })}
  <label>E-mail <input formcontrolname="email_id"></label>
  <label>Password for the statement <input formcontrolname="password" type="password"></label>
  <button type="submit">Submit</button>`;

export class CamsSite implements Site {
  readonly loginPath = PATH;
  /** Whether a click on "Submit" is answered with a reference number. */
  confirms = true;
  /**
   * Counted up before use, so the first confirmation gives 4711. It belongs to the instance and is
   * not reset between visits.
   */
  private reference = 4710;

  answer({ path }: Visit): SiteAnswer {
    // With confirms off this yields false and leaves the counter alone; the page's script then
    // shows no message, as if the click went unanswered.
    if (path === "/confirmation") return { json: this.confirms && ++this.reference };
    // The comparison is with the lower-cased path, so the visit's path must arrive in lower case.
    // Any other path gets null.
    if (path !== PATH.toLowerCase()) return null;
    return page(
      "Consolidated Account Statement",
      `<h1>Consolidated Account Statement</h1>
      <p><b>This is a stand-in.</b> Type any e-mail address and any password. No mail is sent.</p>
      <form></form><p id="answer"></p>
      <script>
        const form = document.querySelector("form");
        setTimeout(() => { form.innerHTML = ${JSON.stringify(FORM)} }, 200);
        form.addEventListener("submit", async (event) => {
          event.preventDefault();
          const reference = await (await fetch("/confirmation")).json();
          if (reference) answer.textContent = "Success! Your reference number is " + reference + ".";
        });
      </script>`,
    );
  }
}
