/** The depository NSDL: behind the login stands a frame set with identity, menu and content. */
import type { CapturedHolding, NsdlCapturePayload } from "../../core/notices/captures";
import { escapeHtml } from "../html";
import { nsdlCapture } from "./captures";
import { investorBy, NSDL_INVESTORS } from "./people";
import { LOGIN_HINT, page, type Site, type SiteAnswer, type Visit, WRONG } from "./site";

const ROOT = "/SecureWeb";
/**
 * These two texts link the menu to the content: `MENU` writes them into its links and `answer`
 * compares them with `SCREEN`. They are strings because a query's values are.
 */
const E_MAIL = "2525";
const HOLDINGS = "2601";

/**
 * After login and one-time password the browser gets `FRAMES`, whose three frames then ask for
 * identity, menu and content by themselves. Each of those requests finds its investor through
 * `visitor.user`, the one thing remembered here.
 */
export class NsdlSite implements Site {
  readonly loginPath = `${ROOT}/HomeLogin.jsp`;
  /** What everybody sees who isn't of the stand-in household. */
  shows = nsdlCapture({ loginId: "sita01", username: "SITA RAO" }, "IN30051312345678", {
    INE901A01016: 1250.5,
  });
  /** As the portal writes it. */
  priceDate = "5-Mar-2025";
  /** The links by which a holding is known have another address, as after a change of the site. */
  renamesLinks = false;
  /** What the login page puts into the password's field; null leaves it as it is. */
  leavesInField: string | null = null;
  /** When it does: once what the form sends is taken from it, or as soon as the field is left. */
  changesFieldAt: "formdata" | "blur" = "formdata";

  answer({ path, query, form, visitor }: Visit): SiteAnswer {
    const place = path.slice(ROOT.length);
    // Only a freshly opened login page tampers with the password's field; the one shown again
    // after a wrong password leaves it alone.
    if (place === "/homelogin.jsp") return loginPage("", this.leavesInField, this.changesFieldAt);
    if (place === "/logonaction.do") {
      if (form.get("pass") === WRONG) return loginPage("The user name or password is wrong.");
      // A request without `uid` keeps the name known before. The empty text at the end makes sure
      // the name is no longer undefined, which is what the next check asks for.
      visitor.user = form.get("uid") ?? visitor.user ?? "";
      return otpPage();
    }
    if (visitor.user === undefined) return { to: this.loginPath };
    // The frame set is sent as the answer itself, without a redirect, so the address stays that of
    // the one-time password.
    if (place === "/twofactorotp.do") return form.get("otp") === WRONG ? otpPage() : FRAMES;

    const seen = investorBy(visitor.user, NSDL_INVESTORS) ?? this.shows;
    if (place === "/session.jsp") return identityPage(seen);
    if (place === "/invsotlinks.html") return MENU;
    if (place !== "/accesscontroller.do") return null;
    if (query.get("SCREEN") === E_MAIL)
      return page(
        "Update email",
        `<label>E-mail <input name="emailid" value="${escapeHtml(seen.userProfile?.email ?? "")}"></label>`,
      );
    // Any other screen is a plain welcome, including the one the frame set opens first,
    // `SCREEN=1`.
    return query.get("SCREEN") === HOLDINGS ? this.holdingsPage(seen) : page("Welcome", "Welcome");
  }

  private holdingsPage({ holdingDetails }: NsdlCapturePayload): string {
    const rows = holdingDetails.portfoliodetail;
    // Only the address changes: the link's text remains the ISIN, so a reader going by the address
    // finds nothing although the table looks the same.
    const target = this.renamesLinks ? "showStatement.do?id=" : "showInvestorSOTView.do?isin=";
    // A balance of 1250.5 is written "1,250.5". The hidden field in the name's cell adds no
    // visible text.
    const row = ({ isinCode, isinDesc, currentBalance, isinClosePrice }: CapturedHolding) =>
      `<tr><td><a href="${target}${isinCode}">${isinCode}</a></td>
      <td>${escapeHtml(isinDesc ?? "")}<input type="hidden" value="x"></td><td>Equity</td>
      <td>${amount(currentBalance)}</td><td>${amount(isinClosePrice)}</td></tr>`;
    // Without holdings the table keeps its heading row, and a sentence takes the place of the
    // total. The total is a fixed text and doesn't follow the rows.
    return page(
      "Investor SOH",
      `<h1>Statement of Holding</h1>
      <table><tr><td class="welcomeBar"><font class="variables">${this.priceDate}</font></td></tr></table>
      <table><tr><th>ISIN</th><th>Security</th><th>Type</th><th>Balance</th><th>Rate</th></tr>
      ${rows.map(row).join("")}</table>
      ${rows.length > 0 ? `<p>Total Value of Holdings: Rs. 1,23,456.00</p>` : "<p>No Transaction Recorded</p>"}`,
    );
  }
}

/**
 * Groups digits the Indian way, 123456 as "1,23,456". A missing value leaves the cell empty, while
 * 0 is written as "0".
 */
const amount = (value?: number) => value?.toLocaleString("en-IN") ?? "";

/**
 * `formdata` fires when the form's values have already been collected, so the typed password is
 * still sent; after `blur` the replaced one is. `blur` doesn't bubble, hence the capturing
 * listener, which also hears the user name's field being left.
 */
const loginPage = (trouble: string, leftInField: string | null = null, changedAt = "formdata") =>
  page(
    "Login",
    `<h1>Login</h1>${LOGIN_HINT}<p role="alert">${trouble}</p>
    <form method="post" action="${ROOT}/LogonAction.do">
      <label>User name <input name="uid"></label>
      <label>Password <input id="pass" name="pass" type="password"></label>
      <input type="submit" name="B1" value="Login"></form>
    <script>
      const left = ${JSON.stringify(leftInField)};
      const change = () => { if (left !== null) document.getElementById("pass").value = left };
      document.forms[0].addEventListener("${changedAt}", change, true);
    </script>`,
  );

const otpPage = () =>
  page(
    "One-time password",
    `<form method="post" action="${ROOT}/TwoFactorOtp.do">
      <label>One-time password <input id="otp" name="otp"></label><button>Verify</button></form>`,
  );

/**
 * The frame names are part of the contract: `MENU` aims its links at `links1`, and under another
 * name they would no longer open in the content frame.
 */
const FRAMES = `<!doctype html><title>e-Services</title>
  <frameset rows="90,*"><frame name="links3" src="${ROOT}/Session.jsp">
    <frameset cols="180,*"><frame name="links" src="${ROOT}/InvSotLinks.html">
      <frame name="links1" src="${ROOT}/AccessController.do?SCREEN=1"></frameset></frameset>`;

const MENU = page(
  "Menu",
  [
    [E_MAIL, "E-mail"],
    [HOLDINGS, "Holdings"],
  ]
    .map(
      ([screen, name]) =>
        `<p><a class="hlink" target="links1" href="${ROOT}/AccessController.do?SCREEN=${screen}">${name}</a></p>`,
    )
    .join(""),
);

/**
 * The DP Id is shown in small letters whatever its case in the data, so whoever compares it has to
 * allow for that.
 */
const identityPage = ({ dpDetails, userProfile }: NsdlCapturePayload) =>
  page(
    "Identity",
    `<table><tr><td class="labelu">${escapeHtml(userProfile?.username ?? "")}</td></tr>
    <tr><td class="labelName">DP&nbsp;Id</td><td class="label">:</td>
      <td class="label">${dpDetails?.dpId.toLowerCase() ?? ""}</td></tr>
    <tr><td class="labelName">Client Id</td><td class="label">:</td>
      <td class="label">${dpDetails?.clientId ?? ""}</td></tr></table>`,
  );
