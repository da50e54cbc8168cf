/*
 * Lets people pick a look from the models in the backend's "outputs" folder and stores the choice
 * with their account. Somebody signed in asks for a session and gets a link with a Studio key; the
 * page behind it, and the form it posts back, know the person by that key alone. Other programs
 * get a link with the word "guest" instead, for which nothing is stored: the choice leaves only as
 * a message from the page to the window around it. Showing and taking each read the folder anew,
 * so a name counts only while its files are there.
 */
#include <algorithm>
#include <filesystem>

#include "base/Random.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "service/accounts/Accounts.h"
#include "service/accounts/Keys.h"
#include "service/accounts/Words.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"

namespace {

// Sets the key's end as well as the "expires_at" that is told, so the two agree.
constexpr int64_t StudioKeyLasts = 3600;  // seconds
// Links and IsOurs are built from this, but AddAvatars spells the path out again: change both
// together.
constexpr char Studio[] = "/avatars/studio";
// A file name without its ending, like the names from Offered.
constexpr char Unchosen[] = "template";  // as people look who have never chosen

// Somebody without a row gets the same answer as somebody who has never chosen: empty texts and
// has_avatar false.
HttpResponse MyAvatar(Call& call, Database& database) {
  Rows rows = database.Ask("SELECT avatar, image FROM people WHERE id = ?", call.person.id);
  const bool known = rows.Next();
  std::string avatar(known ? rows.Text(0) : ""), image(known ? rows.Text(1) : "");
  return Reply::Data({{"user_id", std::to_string(call.person.id)},
                      {"avatar", avatar},
                      {"has_avatar", !avatar.empty()},
                      {"image", image}});
}

// The key alone opens the page; the session_id is random and isn't kept here. As the key is hex,
// it fits into the link without escaping.
HttpResponse OpenStudio(Call& call, Database& database) {
  std::string key = Keys::Give(database, Keys::Kind::Studio, call.person.id, StudioKeyLasts);
  return Reply::Data({{"session_id", Secure::HexId()},
                      {"studio_url", call.backend.address + Routes::Base + Studio + "?key=" + key},
                      {"expires_at", Dates::Utc(Dates::Now() + std::chrono::seconds(StudioKeyLasts))}});
}

// The people that lie ready, each with a portrait.
std::vector<std::string> Offered(const Backend& backend) {
  std::vector<std::string> names;
  // With an error code, a folder that can't be opened gives an empty list instead of an exception.
  std::error_code missing;
  for (const auto& file : std::filesystem::directory_iterator(backend.folder / "outputs", missing)) {
    std::filesystem::path portrait = file.path();
    // The order matters: replace_extension changes the path itself, so ".glb" must be tested
    // first. "mila.glb" becomes "mila.png", and "mila" goes into the list if that portrait exists.
    if (portrait.extension() == ".glb" && std::filesystem::exists(portrait.replace_extension(".png")))
      names.push_back(portrait.stem());
  }
  // A folder lists its files in no fixed order; sorted, the page looks the same each time.
  std::ranges::sort(names);
  return names;
}

// The page tells its result to the program or page that shows it. In a plain browser nobody listens.
std::string Tell(const Json& message) { return "window.parent.postMessage(" + WriteJson(message) + ",'*')"; }
// Source and type are set last, so they win over fields of the same name in "more". The script in
// ShowShell passes on only messages with this source.
Json Message(const char* type, Json more = Json::object()) {
  more["source"] = "nirk-studio";
  more["type"] = type;
  return more;
}

// The radio buttons are transparent rather than left out, so that the keyboard still reaches them.
// Their state shows as an outline on the picture, which works only while the img directly follows
// its input.
constexpr char StudioLook[] =
    "<style>main{max-width:66em;margin:2vh auto}form{display:grid;grid-template-columns:2fr "
    "3fr;gap:2em;align-items:start}"
    ".all{display:grid;grid-template-columns:repeat(auto-fill,minmax(8em,1fr));gap:.7em}"
    "label{cursor:pointer}input{position:absolute;opacity:0;width:1px}"
    "img{width:100%;display:block;border-radius:14px;background:#35475a}"
    "input:checked+img{outline:4px solid #22d3ee}input:focus-visible+img{outline:4px solid #fff}"
    "@media(max-width:40em){form{grid-template-columns:1fr}.large{max-width:14em}}</style>";

// A guest, or a key that has ended, has no person here and still sees the page, with the unchosen
// look. Only TakeAvatar turns a late key away.
HttpResponse ShowStudio(Call& call) {
  const Words words(call.request.Header("accept-language"));
  const std::vector<std::string> offered = Offered(call.backend);
  // The column holds a path: from "/outputs/mila.glb" the name "mila" is left.
  std::string worn = call.backend.storage.Read([&](Database& database) {
    const int64_t person = Keys::Holder(database, Keys::Kind::Studio, call.Query("key"));
    Rows rows = database.Ask("SELECT avatar FROM people WHERE id = ?", person);
    return std::filesystem::path(rows.Next() ? std::string(rows.Text(0)) : "").stem().string();
  });
  // Also catches a look whose files have gone since it was chosen.
  if (std::ranges::find(offered, worn) == offered.end()) worn = Unchosen;
  std::string people;
  for (const std::string& name : offered) {
    const std::string picture = "/outputs/" + Reply::Escaped(name) + ".png";
    people += std::string("<label><input type=radio name=avatar required") + (name == worn ? " checked" : "") +
              " value='" + Reply::Escaped(name) + "'><img src='" + picture + "' alt=''></label>";
  }
  // This must come after the form, as it looks for it at once. A change of any radio button rises
  // to the form, where one listener swaps the large picture and reports the step.
  const std::string script = "<script>" + Tell(Message("studio.ready")) +
                             ";document.querySelector('form').addEventListener('change',e=>{"
                             "document.querySelector('.large img').src='/outputs/'+e.target.value+'.png';" +
                             Tell(Message("studio.step", {{"step", "look"}})) + "})</script>";
  return Reply::Page(200,
                     StudioLook + ("<h1>" + words("page.avatar.title")) +
                         "</h1><form method=post><div class=large><img src='/outputs/" + Reply::Escaped(worn) +
                         ".png' alt=''><button>" + words("page.avatar.take") + "</button></div><div class=all>" +
                         people + "</div></form>" + script,
                     words.language());
}

// ---- without an account of ours: other programs ask with a publishable key, and fetch what was chosen themselves

constexpr char Guest[] = "guest";

// Programs read the error from the body, so this is an answer of its own shape and no Refusal. The
// status is set afterwards, as Reply::Whole takes none.
HttpResponse Refused(int status, const char* code, const char* message) {
  HttpResponse answer = Reply::Whole({{"error", {{"code", code}, {"message", message}}}});
  answer.status = status;
  return answer;
}

HttpResponse OpenGuestSession(Call& call) {
  // Where no key is set up, nobody gets in: otherwise an empty header would match it.
  const std::string& right = call.backend.studioKey;
  if (right.empty() || call.request.Header("x-api-key") != right)
    return Refused(401, "invalid_key", "This key opens no studio here.");
  const Json asked = ReadJson(call.request.Content()).OrDefault();
  // The user_id must be there but goes no further: each guest gets the same link, and the answer
  // doesn't repeat it.
  if (Text::IsBlank(TextOf(asked, "user_id"))) return Refused(400, "user_required", "There is no user_id.");
  return Reply::Whole({{"session_id", Secure::HexId()},
                       {"studio_url", call.backend.address + Routes::Base + Studio + "?key=" + Guest},
                       {"token", Secure::HexId()},
                       {"expires_at", Dates::Utc(Dates::Now() + std::chrono::seconds(StudioKeyLasts))}});
}

// People trust what stands under this service's address: so it shows its own studio there, and no other site.
bool IsOurs(const Call& call, std::string_view studio) {
  // Compares the whole address up to the "?", so one that merely begins like ours doesn't pass.
  // Both the configured address and the one from the request count.
  const std::string page = std::string(studio.substr(0, studio.find('?'))), asked = Links::Own(call.request);
  return page == call.backend.address + Routes::Base + Studio ||
         page == asked.substr(0, asked.size() - 1) + Routes::Base + Studio;
}

// A page around the studio's, which passes on what that says.
HttpResponse ShowShell(Call& call) {
  const std::string studio = call.Query("studio");
  if (!IsOurs(call, studio)) return Reply::Page(400, "<h1>There is no studio to show</h1>");
  // The listener stands before the iframe, so the studio's first message isn't missed. Where the
  // app's message handler doesn't exist, the catch drops the message. IsOurs doesn't look at the
  // query, so the address is escaped for its attribute.
  return Reply::Page(
      200,
      "<style>main,body{margin:0;padding:0;border:0;max-width:none}main>b{display:none}"
      "iframe{border:0;width:100vw;height:100vh;display:block}</style><script>"
      "const tell=m=>{try{window.webkit.messageHandlers.quelt.postMessage(JSON.stringify(m))}catch(e){}};"
      "window.addEventListener('message',e=>{if(e.data&&e.data.source==='nirk-studio')tell(e.data)});"
      "tell({source:'nirk-shell',type:'shell.ready'})</script><iframe allow='camera;microphone' src='" +
          Reply::Escaped(studio) + "'></iframe>");
}

HttpResponse TakeAvatar(Call& call) {
  const Words words(call.request.Header("accept-language"));
  const auto page = [&](int status, const std::string& key, const std::string& more = "") {
    return Reply::Page(status, "<h1>" + words(key) + "</h1><p>" + words(key + ".body") + more, words.language());
  };
  std::string name = call.form.Field("avatar");
  std::vector<std::string> known = Offered(call.backend);
  // The name becomes part of paths, in the database and on the page, so only one that Offered has
  // listed goes on.
  if (std::ranges::find(known, name) == known.end()) return page(400, "page.avatar.unknown");
  const std::string model = "/outputs/" + name + ".glb", picture = "outputs/" + name + ".png";
  // For a guest the "||" below skips the database altogether.
  const bool guest = call.Query("key") == Guest;
  bool done = guest || call.backend.storage.Write([&](Database& database) {
    // An unknown or ended key gives person 0, the update changes no row, and the answer is 410.
    // The key isn't ended by its use: until its hour is over, the same link can change the choice
    // again.
    int64_t person = Keys::Holder(database, Keys::Kind::Studio, call.Query("key"));
    return database.Run("UPDATE people SET avatar = ?, image = ? WHERE id = ?", model, Links::Here + picture, person) >
           0;
  });
  if (!done) return page(410, "page.avatar.late");
  const Json avatar{{"id", name}, {"url", model}, {"preview_url", "/" + picture}};
  // The choice is reported as soon as this page loads, the closing only when the button is
  // pressed.
  return page(200, "page.avatar.done",
              "<p><img style='width:100%;border-radius:14px' src='/" + Reply::Escaped(picture) + "' alt=''><button>" +
                  words("page.avatar.close") + "</button><script>" +
                  Tell(Message("avatar.exported", {{"avatar", avatar}})) +
                  ";document.querySelector('button').addEventListener('click',()=>{" + Tell(Message("studio.closed")) +
                  ";window.close()})</script>");
}

}  // namespace

// MyAvatar and OpenStudio get the person and a database from their routes. The public ones get
// only the call, and open the storage themselves where they need it.
void AddAvatars(Backend& backend) {
  backend.routes.Reads("GET /avatars/me", MyAvatar);
  backend.routes.Writes("POST /avatars/sessions", OpenStudio);
  backend.routes.Public("POST /nirk/v1/sessions", OpenGuestSession);
  backend.routes.Public("GET /public/ressources/nirk-shell/nirkshell.html", ShowShell, Routes::Page);
  backend.routes.Public("GET /avatars/studio", ShowStudio, Routes::Page);
  backend.routes.Public("POST /avatars/studio", TakeAvatar, Routes::Page);
}
