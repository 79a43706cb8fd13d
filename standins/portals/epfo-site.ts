/**
 * The provident fund's portal: one row for each employment, whose balance comes a little later, and in
 * the end a total of what has come.
 */
import { EPFO_MEMBERS } from "./people";
import { page, type Site, type SiteAnswer, type Visit, WRONG } from "./site";

/**
 * Capitals don't matter for cutting, as only the length counts: "/memberpassbook/balance" becomes
 * "/balance". Redirects and the page's own requests use the text as written.
 */
const ROOT = "/MemberPassBook";

/**
 * The common shape of the example in `shows` and of a household member, so that `memberPage` and
 * the balance request needn't know which of them they serve.
 */
interface Member {
  name: string;
  establishment: string;
  establishmentId: string;
  joined: string;
  /**
   * The position matters: the page asks for a balance by its index here, not by its `id`. Nothing
   * computes `total` from the two shares, so new data must keep them in step, as 70,000 + 50,000 =
   * 120,000.
   */
  employments: { id: string; total: number; employee: number; employer: number }[];
}

export class EpfoSite implements Site {
  readonly loginPath = `${ROOT}/login`;
  /** What everybody sees who isn't of the stand-in household. */
  shows: Member = {
    name: "ASHA RAO",
    establishment: "KAVERI TEXTILES",
    establishmentId: "BGBNG0012345",
    joined: "01-04-2016",
    employments: [
      { id: "BGBNG00123450000012345", total: 120_000, employee: 70_000, employer: 50_000 },
      { id: "BGBNG00678900000067890", total: 30_000, employee: 15_000, employer: 15_000 },
    ],
  };

  /** The last employment's balance can't be loaded. */
  lacksBalance = false;

  /**
   * The passbook page carries only the ids; each balance is a request of its own, for which the
   * member is looked up again from `visitor.user`.
   */
  answer({ path, form, query, visitor }: Visit): SiteAnswer {
    const place = path.slice(ROOT.length);
    if (place === "/login") {
      if (!form.has("password")) return loginPage();
      if (form.get("password") === WRONG) return loginPage("The UAN or password is wrong.");
      visitor.user = form.get("username") ?? "";
      return { to: `${ROOT}/passbook` };
    }
    // An empty name counts as not signed in: it is redirected to the passbook and from there back
    // to the login.
    if (!visitor.user) return { to: this.loginPath };
    const member = householdMember(visitor.user) ?? this.shows;
    if (place === "/balance") {
      // A request without `row` gets the first employment, as `Number(null)` is 0.
      const row = Number(query.get("row"));
      const isLast = row === member.employments.length - 1;
      // The answer is null rather than an error, so the page can still read it as JSON and mark
      // the row. A household member has a single employment, which is then the one that lacks its
      // balance.
      return { json: this.lacksBalance && isLast ? null : member.employments[row] };
    }
    return place === "/passbook" ? memberPage(member) : null;
  }
}

/**
 * The UAN has to match exactly. Null makes the caller fall back to `shows`; fields missing from a
 * known member become empty texts or 0.
 */
function householdMember(uan: string): Member | null {
  const known = EPFO_MEMBERS.find((member) => member.uan === uan);
  if (!known) return null;
  const id = known.current_establishment_id ?? "";
  // A member's single employment gets its id from the establishment's: "BGBNG0048211000" becomes
  // "BGBNG00482110000000012345".
  return {
    name: known.member_name ?? "",
    establishment: known.current_establishment_name ?? "",
    establishmentId: id,
    joined: known.date_of_joining ?? "",
    employments: [
      {
        id: `${id}0000012345`,
        total: known.total_epf_balance ?? 0,
        employee: known.epf_employee_share ?? 0,
        employer: known.epf_employer_share ?? 0,
      },
    ],
  };
}

/**
 * The script adds all rows in order after 200 ms, before any answer is in, then fills each as its
 * balance comes. `awaited` counts answers down in whatever order they arrive, and the last one
 * writes the total: 120,000 and 30,000 give "1,50,000". A null answer adds nothing but is counted
 * too, else the total would never appear; its row gets a mark and no balance.
 */
function memberPage({ name, establishment, establishmentId, joined, employments }: Member): string {
  // `texts` become paragraphs without labels, so only their order tells which is which.
  const texts = [establishment, establishmentId, "Active", joined];
  return page(
    "Member passbook",
    `<p class="navbar-text-nav custom-user-label"> ${name} </p>
      <div class="cbody10"><div class="col-sm-9">${texts
        .map((text) => `<p class="text-muted">${text}</p>`)
        .join("")}</div></div>
      <div id="rows"></div><p>Total <span id="bal-total1"></span></p><script>${QUERY_LIBRARY}</script>
      <script>
        const ids = ${JSON.stringify(employments.map(({ id }) => id))};
        let sum = 0, awaited = ids.length;
        setTimeout(() => ids.forEach(async (id, row) => {
          const line = document.createElement("div");
          line.setAttribute("name", "mid-list");
          line.innerHTML = '<span name="mid-info">' + id + '</span> <span name="reload"><i name="refresh"></i></span>' +
            ' <span name="mid-bal"><span></span></span>';
          rows.append(line);
          const answer = await (await fetch("${ROOT}/balance?row=" + row)).json();
          sum += answer?.total ?? 0;
          if (--awaited === 0) document.getElementById("bal-total1").textContent = sum.toLocaleString("en-IN");
          if (!answer) return void (line.querySelector("[name=mid-info]").innerHTML += '<i class="fa-info-circle">!</i>');
          const { total, employee, employer } = answer;
          const balance = line.querySelector("[name=mid-bal] span");
          balance.id = id;
          balance.textContent = total.toLocaleString("en-IN");
          jQuery(balance).data("ee", employee);
          jQuery(balance).data("er", employer);
          jQuery(line.querySelector("[name=reload]")).data("fetch", 1);
        }), 200);
      </script>`,
  );
}

/** As much of one as this page needs: values that belong to elements without being attributes. */
const QUERY_LIBRARY = `{
  const kept = new WeakMap();
  window.jQuery = window.$ = (element) => ({
    data(name, value) {
      const values = kept.get(element) ?? {};
      if (value === undefined) return values[name] ?? element?.dataset[name];
      kept.set(element, { ...values, [name]: value });
    },
  });
}`;

/**
 * The form has no `action` and so posts to the address it was opened at. The field name `password`
 * must stay, as `answer` recognises a sent form by it.
 */
const loginPage = (trouble = "") =>
  page(
    "Login",
    `<h1>Login</h1><p><b>This is a stand-in.</b> Type any UAN and any password; "${WRONG}" is a wrong one.</p>
    <p role="alert">${trouble}</p>
    <form method="post"><label>UAN <input id="username" name="username"></label>
      <label>Password <input id="password" name="password" type="password"></label>
      <button id="login">Sign in</button></form>`,
  );
