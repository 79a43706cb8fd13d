/** The depository CDSL: a login may reach several accounts, and shows one at a time. */
import type { CdslCapturePayload } from "../../core/notices/captures";
import { escapeHtml } from "../html";
import { cdslCapture } from "./captures";
import { CDSL_INVESTORS, investorBy } from "./people";
import { LOGIN_HINT, page, type Site, type SiteAnswer, type Visit, WRONG } from "./site";

const ROOT = "/myeasitoken";

/**
 * Each request is answered from the visitor's record and the fields below. `visitor.user`,
 * `signedIn` and `boid` are set in that order, by the login, the one-time password and the switch
 * of account. The class itself remembers nobody, so a changed field shows on the next request,
 * even for somebody already signed in.
 */
export class CdslSite implements Site {
  /**
   * The capitals do no harm: `PortalsDouble` lowers the path before `answer` gets it, so this
   * address arrives as "/myeasitoken/home/login" and is compared as "/home/login".
   */
  readonly loginPath = `${ROOT}/Home/Login`;
  /** What everybody sees who isn't of the stand-in household; the first account leads. */
  shows = cdslCapture(
    { loginId: "ravi01" },
    {
      "1200000000000011": { INE901A01016: 100, INF902K01020: 50, INE903Z07011: 5 },
      "1200000000000022": { INE901A01016: 20 },
    },
  );
  /** The login page comes without its form. */
  hidesForm = false;
  /** Accounts whose home page tells nothing of them. */
  withoutDetails: string[] = [];

  /**
   * The order of the checks is the order of signing in: first what anybody may open, then what
   * needs a user name, then what needs the one-time password as well. A page moved up past a check
   * can be opened without that step.
   */
  answer({ path, query, form, visitor }: Visit): SiteAnswer {
    const place = path.slice(ROOT.length);
    // This comes before the checks because the login page shows the logo too; further down, a
    // visitor without a user name would be redirected instead of getting the 404.
    if (place === "/logo.png") return null;
    if (place === "/home/login") {
      if (this.hidesForm) return page("Login", "<p>One moment, please.</p>");
      // The form is read from the request's body, so a page that is merely opened has no `user`
      // and gets the empty form.
      if (!form.has("user")) return loginPage();
      // In PAN mode the page sends an empty `secret`, so a login by PAN never counts as wrong
      // here.
      if (form.get("secret") === WRONG) return loginPage("The user name or password is wrong.");
      visitor.user = form.get("user") ?? "";
      return { to: `${ROOT}/Home/VerifyOTP` };
    }
    // Only a missing name leads back to the login. An empty one was sent through the form and goes
    // on to the one-time password.
    if (visitor.user === undefined) return { to: this.loginPath };
    if (place === "/home/verifyotp") {
      // Opening the page and typing the wrong code both end at the same form. Any other code signs
      // in, even an empty one.
      if (!form.has("otp") || form.get("otp") === WRONG) return otpPage();
      visitor.signedIn = "yes";
      return { to: `${ROOT}/BO/Home` };
    }
    if (!visitor.signedIn) return { to: this.loginPath };

    const seen = investorBy(visitor.user, CDSL_INVESTORS) ?? this.shows;
    // Before a switch `visitor.boid` is undefined and matches nothing, so the first account is
    // shown; an unknown number ends there as well. With no accounts at all the result is
    // undefined, which the code below allows for.
    const account =
      seen.boids.find(({ dpDetails }) => dpDetails.boid === visitor.boid) ?? seen.boids[0];
    const name = seen.userProfile?.username ?? "";
    if (place === "/bo/switchbo") {
      // The number is stored unchecked; the lookup above judges it on the next request, which the
      // redirect brings about.
      visitor.boid = query.get("boid") ?? "";
      return { to: `${ROOT}/BO/Home` };
    }
    if (place === "/bo/home") return this.home(name, seen, account);
    if (place === "/bo/userprofile") return profilePage(name, seen);
    if (place === "/bo/accountdetails") return detailsPage(name);
    if (place !== "/bo/getaccountdetails") return null;
    const listed = account?.holdingDetails?.portfoliodetail ?? [];
    // For twelve holdings, `length=10` gives the first ten and `length=25` all twelve. Without a
    // `length`, `Number(null)` is 0 and the list is empty.
    return { json: { portfoliodetail: listed.slice(0, Number(query.get("length"))) } };
  }

  /**
   * Leaving out an account's details takes away only its own block: the profile link and the list
   * of all the login's accounts stay, so one can still switch.
   */
  private home(
    name: string,
    seen: CdslCapturePayload,
    account: CdslCapturePayload["boids"][number] | undefined,
  ): string {
    // Without an account every text becomes empty, and the page still has all its elements.
    const { boid = "", dpName = "", category = "", registeredFor = "" } = account?.dpDetails ?? {};
    const details = `
      <p>BO ID <span id="lblBOID">: ${boid}</span></p>
      <p id="lblDPName">DP Name : ${escapeHtml(dpName)}</p>
      <p id="lblCategory">Category : ${escapeHtml(category)}</p>
      <div id="uerinfoPane2"><div class="col-sm-12"><label class="control-label">Registered for</label>
        <span class="control-label">: ${escapeHtml(registeredFor)}</span></div></div>`;
    return page(
      "Home",
      `${LOGO}${header(name)}${this.withoutDetails.includes(boid) ? "" : details}
      <a href="${ROOT}/BO/UserProfile">Profile</a>
      <div id="modalGroupDetails" hidden>${seen.boids
        .map(({ dpDetails }) => `<p class="groupbo"> ${dpDetails.boid} </p>`)
        .join("")}</div>`,
    );
  }
}

const header = (name: string) =>
  `<p id="welcome_text">${escapeHtml(name)}. Logged as: investor</p>`;

/** A page has only loaded once its logo has. */
const LOGO = `<img src="${ROOT}/logo.png" alt="">`;

/** Its button is no submit button, and the password is gone from its field before the form goes out. */
const loginPage = (trouble = "") =>
  page(
    "Login",
    `${LOGO}<h1>Login</h1>${LOGIN_HINT}<p role="alert">${trouble}</p>
    <form method="post" onsubmit="return false">
      <label><input type="radio" name="mode" id="option1" checked> User name</label>
      <label><input type="radio" name="mode" id="option2"> PAN</label>
      <div id="by-name"><label>User name <input id="UserName"></label>
        <label>Password <input id="tPassword" type="password"></label></div>
      <div id="by-pan" hidden><label>PAN <input id="PAN"></label></div>
      <input type="hidden" id="IsPanLogin" value="false">
      <input type="hidden" name="user"><input type="hidden" name="secret">
      <button type="button" id="btn-login">Login</button>
    </form>
    <script>
      const form = document.forms[0];
      const find = (id) => document.getElementById(id);
      form.addEventListener("change", () => {
        const byPan = find("option2").checked;
        find("by-name").hidden = byPan;
        find("by-pan").hidden = !byPan;
        find("IsPanLogin").value = byPan;
      });
      const signIn = () => {
        const byPan = find("option2").checked;
        form.user.value = find(byPan ? "PAN" : "UserName").value;
        form.secret.value = byPan ? "" : find("tPassword").value;
        find("tPassword").value = "********";
        form.submit();
      };
      find("btn-login").addEventListener("click", signIn);
      form.addEventListener("keydown", (event) => event.key === "Enter" && signIn());
    </script>`,
  );

/**
 * The form goes back to the address that showed it; `answer` tells the two apart by whether `otp`
 * was sent.
 */
const otpPage = () =>
  page(
    "Verify",
    `<h1>One-time password</h1><form method="post" action="${ROOT}/Home/VerifyOTP">
      <label>One-time password <input id="otp" name="otp"></label><button>Verify</button></form>`,
  );

/**
 * The only page here that links to the account details. Without a profile both fields are there
 * but empty.
 */
const profilePage = (name: string, { userProfile }: CdslCapturePayload) =>
  page(
    "Profile",
    `${header(name)}<label>Mobile <input id="txtMob" value="${userProfile?.phone ?? ""}"></label>
    <label>E-mail <input id="txtEmail" value="${escapeHtml(userProfile?.email ?? "")}"></label>
    <a href="${ROOT}/BO/AccountDetails">Account details</a>`,
  );

/** Shows ten holdings until asked for more. */
const detailsPage = (name: string) =>
  page(
    "Account details",
    `${header(name)}<label>Show <select name="accdet_length">
      <option>10</option><option>25</option><option>100</option></select></label>
    <button id="btnRefresh">Refresh</button><table></table>
    <script>
      function load() {
        const request = new XMLHttpRequest();
        const length = document.querySelector("select").value;
        request.open("GET", "${ROOT}/BO/GetAccountDetails?length=" + length);
        request.onreadystatechange = () => {
          if (request.readyState !== 4) return;
          const rows = JSON.parse(request.responseText).portfoliodetail;
          document.querySelector("table").innerHTML = rows
            .map((row) => "<tr><td>" + row.isinCode + "<td>" + row.currentBalance).join("");
        };
        request.send();
      }
      document.getElementById("btnRefresh").addEventListener("click", load);
      load();
    </script>`,
  );
