/*
 * Lets the owner of a scene ask that it be listed for everybody, and administrators decide about
 * it, either in the program or on a page that a letter leads to. The state is kept twice: a row in
 * approvals for each request, and scenes.approval for how the scene stands now, with "sent" and
 * "approved" where the rows say "pending" and "accepted". Request and Answer change both in one
 * write. Both ways of deciding end in Answer, which lets the first decision count.
 */
#include "base/Numbers.h"
#include "base/Text.h"
#include "service/accounts/Keys.h"
#include "service/accounts/Letters.h"
#include "service/accounts/Words.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/Spaces.h"

namespace {

// AUTOINCREMENT gives no id a second time. Keys name a request by its id, so an old key can't come
// to fit a newer request.
constexpr const char* ApprovalTables[] = {
    R"(CREATE TABLE approvals (  -- each request to list a scene for everybody: "pending", "accepted", "rejected", "revoked"
         id INTEGER PRIMARY KEY AUTOINCREMENT, scene INTEGER NOT NULL REFERENCES scenes ON DELETE CASCADE,
         status TEXT NOT NULL DEFAULT 'pending', message TEXT NOT NULL, reason TEXT NOT NULL DEFAULT '',
         made TEXT NOT NULL DEFAULT (strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime')),
         decided TEXT NOT NULL DEFAULT '');
       CREATE INDEX approvalsOfScene ON approvals (scene, id);)"};

// 30 days in seconds, 2,592,000, for the keys in the letters.
constexpr int64_t Month = 30 * 24 * 3600;

// Rows come newest first, so `history` is empty only at the latest request: its message is shown
// while the scene is "sent", its reason after "rejected" or "revoked". Otherwise both stay empty
// and are found in the history alone.
HttpResponse State(Database& database, int64_t scene) {
  Rows found = database.Ask("SELECT approval FROM scenes WHERE id = ?", scene);
  const std::string status(found.Next() ? found.Text(0) : "");
  Json history = Json::array();
  std::string reason, message;
  Rows rows = database.Ask(
      "SELECT id, status, message, reason, made, decided FROM approvals WHERE scene = ? ORDER BY id DESC", scene);
  while (rows.Next()) {
    if (history.empty() && status == "sent") message = rows.Text(2);
    if (history.empty() && (status == "rejected" || status == "revoked")) reason = rows.Text(3);
    history.push_back({{"Id", rows.Number(0)},
                       {"Status", rows.Text(1)},
                       {"Message", rows.Text(2)},
                       {"Reason", rows.Text(3)},
                       {"CreatedAt", rows.Text(4)},
                       {"DecidedAt", rows.Text(5)}});
  }
  return Reply::Data({{"SceneId", scene},
                      {"Approved", status == "approved" ? 1 : 0},
                      {"Status", status},
                      {"Reason", reason},
                      {"Message", message},
                      {"History", std::move(history)}});
}

HttpResponse Status(Call& call, Database& database) {
  return State(database, SceneToEdit(database, call.person, WholeOf(call.body, "Id")).scene);
}

// Whoever finds a key in a log can't decide about other requests with it.
std::string About(int64_t request) { return "approval " + std::to_string(request); }

// The page where an administrator decides about a request.
std::string PageFor(const Call& call, Database& database, int64_t administrator, int64_t request,
                    const std::string& language) {
  // `id` and `key` must travel together: IsAdministrator joins them again to find the key's
  // holder.
  return call.backend.address + Routes::Base + "/scenes/approval?language=" + language +
         "&id=" + std::to_string(request) +
         "&key=" + Keys::GiveFor(database, Keys::Kind::Approval, About(request), administrator, Month);
}

// Every administrator gets a letter that leads to that page. They see the request in the program as well, so it counts
// also when a letter can't leave.
HttpResponse Request(Call& call) {
  constexpr size_t Longest = 10'000;  // programs count characters as people see them, which may be long
  // Trimmed before the checks, so that a message of nothing but blanks counts as empty.
  const std::string message = Text::Trim(TextOf(call.body, "Message"));
  if (message.empty()) throw Refusal{400, "message_required", "The request needs a message."};
  if (Text::Length(message) > Longest) throw Refusal{400, "message_too_long", "The message is too long."};
  struct Letter {
    std::string to, subject, text;
  };
  // Filled during the write and sent after it, so that slow mail doesn't hold up the database, and
  // a request that is refused sends nothing.
  std::vector<Letter> letters;
  HttpResponse answer = call.backend.storage.Write([&](Database& database) {
    SceneRights rights = SceneToEdit(database, call.person, WholeOf(call.body, "Id"));
    // The right to edit isn't enough here: the person has to own it, too.
    if (!rights.owns(call.person)) throw Refusal{403, "forbidden", "This is not yours to decide."};
    Rows scene = database.Ask("SELECT approval, title FROM scenes WHERE id = ?", rights.scene);
    scene.Next();
    // One request at a time: after a rejection or a revocation the owner may ask again.
    if (scene.Text(0) == "sent") throw Refusal{409, "already_pending", "The scene waits for a decision already."};
    if (scene.Text(0) == "approved") throw Refusal{409, "already_approved", "The scene is approved already."};
    constexpr int MostInADay = 10;  // each letter rings an administrator
    // Counted for the person, not for the scene, so that many scenes don't allow more letters.
    // Administrators aren't counted.
    if (!call.person.admin)
      call.backend.guesses.Count("requests of " + std::to_string(call.person.id), MostInADay, Guesses::Day);
    const std::string title(scene.Text(1));
    int64_t id = database.Add("INSERT INTO approvals (scene, message) VALUES (?, ?)", rights.scene, message);
    database.Run("UPDATE scenes SET approval = 'sent' WHERE id = ?", rights.scene);
    Rows people = database.Ask("SELECT id, email, first, language FROM people WHERE admin");
    while (people.Next()) {
      // An administrator without a language of their own gets the one of the asker's request. The
      // link names the language that Words settled on, so that the page matches the letter.
      const Words words(people.Empty(3) ? call.request.Header("accept-language") : people.Text(3));
      const std::string link = PageFor(call, database, people.Number(0), id, words.language());
      letters.push_back({std::string(people.Text(1)), Numbers::Fill(words("mail.approval.subject"), {title}),
                         Numbers::Fill(words("mail.approval.text"),
                                       {std::string(people.Text(2)), call.person.name, title, message, link})});
    }
    return State(database, rights.scene);
  });
  for (const Letter& letter : letters) {
    // Caught for each letter, so that one that fails doesn't keep the others from leaving. The
    // request is stored by then.
    try {
      SendLetter(call.backend, letter.to, letter.subject, letter.text);
    } catch (const Refusal&) {}  // the log says why
  }
  return answer;
}

// False if somebody else was first. What was accepted can be revoked.
bool Answer(Database& database, int64_t request, std::string_view answer, std::string_view reason) {
  // The steps allowed are pending to accepted or rejected, and accepted to revoked. Any other
  // word, which a form may well send, changes nothing.
  const bool first = answer == "accepted" || answer == "rejected";
  if (!first && answer != "revoked") return false;
  // The expected status stands in the condition, so checking and changing are one step: of two
  // administrators who decide at once, the second changes no row and gets false.
  if (!database.Run("UPDATE approvals SET status = ?1, reason = ?2,"
                    " decided = strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime') WHERE id = ?3 AND status = ?4",
                    answer, reason, request, first ? "pending" : "accepted")) {
    return false;
  }
  // The scene takes over the word of the request, except that "accepted" becomes "approved" there.
  database.Run(
      "UPDATE scenes SET approval = iif(?1 = 'accepted', 'approved', ?1)"
      " WHERE id = (SELECT scene FROM approvals WHERE id = ?2)",
      answer, request);
  return true;
}

// ---- what waits for an administrator, who decides in the program

HttpResponse Waiting(Call& call, Database& database) {
  Json waiting = Json::array();
  // Others get an empty list, not a refusal, so a program may ask for anybody.
  if (!call.person.admin) return Reply::Data(std::move(waiting));
  Rows rows = database.Ask(
      "SELECT approvals.id, scenes.id, scenes.title, spaces.title, username, message FROM approvals"
      " JOIN scenes ON scenes.id = scene JOIN spaces ON spaces.id = space JOIN people ON people.id = owner"
      " WHERE approvals.status = 'pending' ORDER BY approvals.id");
  while (rows.Next()) {
    waiting.push_back({{"Id", rows.Text(0)},
                       {"SceneId", rows.Text(1)},
                       {"Titre", rows.Text(2)},
                       {"TitreTp", rows.Text(3)},
                       {"Owner", rows.Text(4)},
                       {"Message", rows.Text(5)}});
  }
  return Reply::Data(std::move(waiting));
}

// Answers what waits now. Somebody else may have decided about this one: then it has gone, too.
HttpResponse DecideHere(Call& call, Database& database) {
  if (!call.person.admin) throw Refusal{403, "forbidden", "This is not yours to decide."};
  // The result is dropped on purpose of the answer below: the list is read anew, and a request
  // that somebody else decided is missing from it either way.
  Answer(database, WholeOf(call.body, "Id"), FlagOf(call.body, "Accepted") ? "accepted" : "rejected",
         Text::Trim(TextOf(call.body, "Reason")));
  return Waiting(call, database);
}

// ---- the page where they decide otherwise

HttpResponse Page(int status, const Words& words, std::string_view title, const std::string& body = {}) {
  // `body` goes into the page as it is, so callers escape what people have written.
  return Reply::Page(status, "<h1>" + words(title) + "</h1>" + body, words.language());
}

// `answer` serves twice: as the value that Answer compares, and as the end of the key for the
// button's words.
std::string Button(const Words& words, const char* answer) {
  return std::string("<button name=answer value=") + answer + ">" + words(std::string("page.approval.") + answer) +
         "</button>";
}

bool IsAdministrator(Call& call, Database& database) {
  // The key is looked up together with the request's id, so one given for request 5 doesn't fit
  // ?id=6. The role is asked anew each time: whoever is no longer an administrator can't use an
  // old letter.
  return database
      .Ask("SELECT 1 FROM people WHERE id = ? AND admin",
           Keys::Holder(database, Keys::Kind::Approval, call.Query("key") + About(call.Query("id", 0))))
      .Next();
}

HttpResponse Show(Call& call) {
  const Words words(call.Query("language"));
  return call.backend.storage.Read([&](Database& database) {
    Rows rows = database.Ask(
        "SELECT approvals.status, scenes.title, spaces.title, username, message, scenes.id FROM approvals"
        " JOIN scenes ON scenes.id = scene JOIN spaces ON spaces.id = space JOIN people ON people.id = owner"
        " WHERE approvals.id = ?",
        call.Query("id", 0));
    // A key that doesn't fit, a lost role and a missing request get the same page, which doesn't
    // tell which it was.
    if (!IsAdministrator(call, database) || !rows.Next()) return Page(410, words, "page.approval.late");
    const std::string status(rows.Text(0));
    std::string body = "<p>";
    for (int column = 1; column <= 3; ++column) {
      body.append(column > 1 ? " · " : "").append(Reply::Escaped(rows.Text(column)));
    }
    body += "</p><p>" + Reply::Escaped(rows.Text(4)) + "</p><p><a href='quelt://openscene/LearningMode/" +
            std::string(rows.Text(5)) + "'>" + words("page.approval.look") + "</a></p>";
    // Rejected and revoked requests are shown without a form, since Answer allows no step from
    // there.
    if (status == "pending" || status == "accepted") {
      // The form names no action, so the browser posts to the page's own address, and id, key and
      // language come along in the query.
      body += "<form method=post><input name=reason maxlength=1000 placeholder='" +
              Reply::Escaped(words("page.approval.reason")) + "'>" +
              (status == "pending" ? Button(words, "accepted") + Button(words, "rejected") : Button(words, "revoked")) +
              "</form>";
    }
    return Page(200, words, "page.approval.title." + status, body);
  });
}

HttpResponse Decide(Call& call) {
  const Words words(call.Query("language"));
  const std::string answer = call.form.Field("answer"), reason = Text::Trim(call.form.Field("reason"));
  const int64_t id = call.Query("id", 0);
  // The role is checked in the same write as the decision, so it can't change between the two.
  bool done = call.backend.storage.Write(
      [&](Database& database) { return IsAdministrator(call, database) && Answer(database, id, answer, reason); });
  // Once it is done, `answer` is one of the three words that Answer knows, so it can be part of a
  // key for the title.
  return done ? Page(200, words, "page.approval.title." + answer) : Page(410, words, "page.approval.late");
}

}  // namespace

// Request is added with Works because it opens its own write and sends letters after it. The two
// routes of the page are public: there the key from the letter tells who decides.
void AddApproval(Backend& backend) {
  backend.storage.Keep("approvals", ApprovalTables);
  backend.routes.Reads("POST /scenes/approvalStatus", Status);
  backend.routes.Works("POST /scenes/requestApproval", Request, Routes::Documents);
  backend.routes.Reads("GET /scenes/approvals", Waiting);
  backend.routes.Writes("POST /scenes/approvals/decide", DecideHere);
  backend.routes.Public("GET /scenes/approval", Show, Routes::Page);
  backend.routes.Public("POST /scenes/approval", Decide, Routes::Page);
}
