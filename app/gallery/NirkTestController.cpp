/*
 * Takes an avatar from a publishable key to a picture on one gallery page. Build lays out the
 * fields, buttons, log and web page and connects the client, the page and the importer. From then
 * on each step sets off the next: Open asks for a session, OnSession opens the studio with its
 * address, OnExported imports the avatar that was made, and OnImported draws it. Messages from all
 * of them end up in one log.
 */
#include "app/gallery/NirkTestController.h"

#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Credentials.h"
#include "base/data/Settings.h"
#include "base/words/Dates.h"
#include "engine/web/PageView.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

// The id of a user who is logged in goes first, then the one kept in the settings. Failing both,
// "quelt-test-" and twelve characters of a new id are joined and stored, so the next run finds the
// same test user.
std::string NirkTestController::TestUser() {
  if (const UserData* user = UserData::Instance.Get(); user && user->isLoggedIn && !user->id.empty()) return user->id;
  std::string known = Settings::Text(UserName, "");
  if (known.empty()) {
    known = std::string(TestUsers) + Secure::HexId().substr(0, 12);
    Settings::SetText(UserName, known);
  }
  return known;
}

void NirkTestController::Build(Node& sheet) {
  Node& columns = Specimens::Columns(Specimens::Section(sheet, "avatar.studio"));
  Node& left = Specimens::Column(columns, 380);
  key_ = Factory::Field(left, "Key", "gallery.avatar.key", "", true).input;
  key_->SetQuietly(Credentials::Get(KeyName));
  user_ = Factory::Field(left, "User", "gallery.avatar.user").input;
  user_->SetQuietly(TestUser());
  Specimens::Choice::Make(left, "Gender", {"unspecified", "female", "male", "neutral"}, 0,
                          {this, [this](int chosen) { gender_ = chosen; }});
  Node& row = Specimens::Row(left, 8);
  open_ = Specimens::Try(row, "avatar.open", {this, &NirkTestController::Open}, ButtonVariant::Primary);
  Specimens::Try(row, "avatar.close", {this, &NirkTestController::Close});
  Specimens::Try(row, "avatar.clear", {this, &NirkTestController::Clear});
  Box& body = Factory::Rect(left, "Avatar");
  Factory::Size(body, 360, 260);
  view_ = body.node().Add<TextureImage>([](TextureImage& made) { made.SetColor({0.5f, 0.55f, 0.6f, 0.2f}); });
  log_ = Specimens::Literal(left, "");
  log_->SetTags(false).SetWrap(true);

  Box& web = Factory::Rect(columns, "Studio");
  Factory::Size(web, 760, 620);
  WebPage& page = web.node().Add<WebPage>(
      [](WebPage& made) { made.trust = {Online::Backend().address, Online::Backend().certificate.string()}; });
  PageView::Build(web.node(), page);
  web.node().SetActive(false);
  client_ = node().Add<NirkSessionClient>();
  page_ = node().Add<NirkWebViewController>([&](NirkWebViewController& made) { made.webView = page; });
  importer_ = node().Add<NirkAvatarImporter>();
  page_->Logged.Listen(this, &NirkTestController::Log);
  page_->AvatarExported.Listen(this, &NirkTestController::OnExported);
  page_->StudioClosed.Listen(this, [this] { page_->CloseStudio(); });
  importer_->Logged.Listen(this, &NirkTestController::Log);
  importer_->AvatarInstantiated.Listen(this, &NirkTestController::OnImported);
}

// Keeps the latest 200 lines: the 201st pushes out the oldest, and the whole text is put together
// again each time.
void NirkTestController::Log(const std::string& line) {
  lines_.push_back("[" + Dates::FormatLocal(Dates::Now(), "HH:mm:ss") + "] " + line);
  if (lines_.size() > MostLines) lines_.pop_front();
  log_->SetText(Text::Join({lines_.begin(), lines_.end()}, "\n"));
}

void NirkTestController::Clear() {
  lines_.clear();
  log_->SetText("");
}

// Lets one request run at a time. The flag asks_ refuses a second call, and the button is disabled
// until an answer or an error arrives.
void NirkTestController::Open() {
  if (asks_) return Log("A session is being asked for already.");
  const std::string key = Text::Trim(key_->text());
  // Stands before the key is stored or sent, so a key beginning with "sk_" gets to neither.
  // Trimming comes first, or a leading space would hide that beginning.
  if (key.starts_with(SecretKeys)) return Log("This is a secret key. Only publishable keys belong into a program.");
  if (rememberApiKey) Credentials::Set(KeyName, key);
  asks_ = true;
  open_->SetInteractable(false);
  // The order must match the choices given in Build, as gender_ is the index chosen there: 2 is
  // "male" and so NirkGender::Male.
  constexpr NirkGender Genders[] = {NirkGender::Unspecified, NirkGender::Female, NirkGender::Male, NirkGender::Neutral};
  // Both outcomes call this first; a path without it would leave the button disabled and asks_ set
  // for good.
  const auto answered = [this] {
    asks_ = false;
    open_->SetInteractable(true);
  };
  client_
      ->CreateSession(key, user_->text(), Genders[gender_],
                      {this,
                       [this, answered](const NirkSessionResponse& session) {
                         answered();
                         OnSession(session);
                       }},
                      {this,
                       [this, answered](const std::string& why) {
                         answered();
                         Log(why);
                       }})
      .Forget();
}

void NirkTestController::OnSession(const NirkSessionResponse& session) {
  Log("Session " + session.SessionId + ", until " + session.ExpiresAt);
  page_->OpenStudio(session.StudioUrl);
}

void NirkTestController::Close() { page_->CloseStudio(); }

// The link is copied before the studio closes, so the import does not depend on the avatar
// outliving that call.
void NirkTestController::OnExported(const NirkAvatar& avatar) {
  const std::string link = avatar.Url;
  if (closeStudioOnExport) page_->CloseStudio();
  importer_->Import(link).Forget();
}

void NirkTestController::OnImported(Node& avatar) {
  // Kept in a member because the view goes on showing the film of this stage after the function
  // ends.
  stage_ = Make<QueltModelStage>();
  if (!stage_->Load(avatar, 360, 260)) return;
  stage_->Draw(0, 5, 0.95f);
  view_->SetTexture(stage_->Film());
  view_->SetColor({1, 1, 1, 1});
}

// The component sits on the sheet it fills. Build must be called right away, since it alone sets
// the references the other methods use.
void Pages::Avatar(Node& sheet) { sheet.Add<NirkTestController>().Build(sheet); }

}  // namespace Quelt::UI
