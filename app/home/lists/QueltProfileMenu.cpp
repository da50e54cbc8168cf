/*
 * Keeps the signed-in user's name, initials and picture up to date, and opens and closes the panel
 * below them. Refresh starts over from UserData; after that each late frame compares what is shown
 * with the user's data and changes only what differs. Pictures arrive later in `avatar`, so
 * ShowPicture decides each time between picture and fallback. The panel closes by its trigger, or
 * by a press outside once it is armed.
 */
#include "app/home/lists/QueltProfileMenu.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/widgets/QueltTopBar.h"
#include "app/people/avatars/QueltAvatarAccount.h"
#include "app/people/avatars/QueltAvatarStudio.h"
#include "base/Text.h"

namespace Quelt::UI {

void QueltProfileMenu::OnCreate() {
  Woken = this;
  Node* quit = panel ? panel->node().Child("Quit") : nullptr;
  if (quit && !QueltTopBar::CanClose()) quit->SetActive(false);
}

void QueltProfileMenu::OnEnable() {
  Shown = Woken = this;
  if (trigger) trigger->clicked.Listen(this, &QueltProfileMenu::Toggle);
  if (Button* avatar = AvatarRow()) avatar->clicked.Listen(this, &QueltProfileMenu::OpenAvatarEditor);
  Close();
  Refresh();
  QueltAvatarAccount::RefreshIfOlderThan(QueltAvatarAccount::FocusRefreshSeconds).Forget();
}

void QueltProfileMenu::OnDisable() {
  // Another menu may have been enabled in the meantime; its entry must stay.
  if (Shown.Get() == this) Shown = nullptr;
  if (trigger) trigger->clicked.Stop(this, &QueltProfileMenu::Toggle);
  if (Button* avatar = AvatarRow()) avatar->clicked.Stop(this, &QueltProfileMenu::OpenAvatarEditor);
}

Button* QueltProfileMenu::AvatarRow() const {
  Node* row = panel ? panel->node().Child("Avatar") : nullptr;
  return row ? row->Get<Button>() : nullptr;
}

void QueltProfileMenu::OpenAvatarEditor() {
  Close();
  QueltAvatarStudio::Open();
}

// ---- the panel

void QueltProfileMenu::Toggle() { open_ ? Close() : Open(); }

void QueltProfileMenu::Open() {
  if (!panel) return;
  open_ = true;
  armed_ = false;
  Refresh();
  // Puts the panel last among its siblings, so that it is drawn over them.
  panel->node().SetIndex(INT32_MAX);
  panel->node().SetActive(true);
  QueltMotion::Rise(panel.Get(), 10);
  QueltUISound::Play(QueltUICue::Open);
}

void QueltProfileMenu::Close() {
  if (std::exchange(open_, false)) QueltUISound::Play(QueltUICue::Close);
  if (panel) panel->node().SetActive(false);
}

void QueltProfileMenu::OnFrame() {
  if (!open_) return;
  // The first frame after opening only arms it: the press that opened the panel may still count as
  // new then and would close it at once.
  if (std::exchange(armed_, true) && PressedOutside()) Close();
}

bool QueltProfileMenu::PressedOutside() const {
  if (!QueltScreen::PointerPressedThisFrame()) return false;
  auto over = [](const Box* box) { return box && QueltScreen::PointerOver(box); };
  // The trigger counts as inside. Otherwise a press on it would close the panel here, and its
  // click would then open it again.
  return !over(panel.Get()) && !over(trigger ? trigger->node().Get<Box>() : nullptr);
}

// ---- who it is

void QueltProfileMenu::Refresh() {
  UserData* user = UserData::Instance.Get();
  if (!user) return;
  QueltChatWords::Typed(nameLabel.Get(), user->username);
  WriteInitials(user->username);
  // Forgetting the last request makes AskForPicture ask again even for the same picture.
  asked_.clear();
  if (avatar) avatar->SetSprite(nullptr);
  AskForPicture();
  ShowPicture();
}

void QueltProfileMenu::AskForPicture() {
  UserData* user = UserData::Instance.Get();
  ApiConnection* api = ApiConnection::Instance.Get();
  // Runs each late frame, but asks once for each picture. While the connection or the image is
  // absent, `asked_` stays as it was, so it is tried again later.
  if (!user || user->image.empty() || user->image == asked_ || !api || !avatar) return;
  asked_ = user->image;
  api->getCachedImage(user->image, avatar.Get());
}

void QueltProfileMenu::OnLateFrame() {
  UserData* user = UserData::Instance.Get();
  if (user) {
    WriteInitials(user->username);
    if (nameLabel && nameLabel->text() != user->username) QueltChatWords::Typed(nameLabel.Get(), user->username);
    AskForPicture();
  }
  ShowPicture();
}

void QueltProfileMenu::ShowPicture() {
  ApiConnection* api = ApiConnection::Instance.Get();
  // The connection's default image doesn't count as a picture: initials say more.
  bool arrived = avatar && avatar->sprite() && !(api && api->defaultImage == avatar->sprite());
  if (avatar) avatar->SetEnabled(arrived);
  if (avatarFallback) avatarFallback->SetActive(!arrived);
}

// Takes the first letter of the first word and of the last one, as each later word overwrites
// `last`: "anna.maria smith" gives "AS", "bob" gives "B". A name of nothing but separators gives
// an empty string.
std::string QueltProfileMenu::Initials(std::string_view name) {
  std::string first, last;
  bool begins = true;
  for (char32_t character : Text::Characters(name)) {
    bool between = Text::IsSpace(character) || character == '.' || character == '_' || character == '-';
    if (!between && begins) {
      std::string& place = first.empty() ? first : last;
      place.clear();
      Text::Add(place, Text::Upper(character));
    }
    begins = between;
  }
  return first + last;
}

void QueltProfileMenu::WriteInitials(std::string_view name) {
  std::string initials = Initials(name);
  // Called each late frame, so it stops early if nothing changed. `said_` starts as a line break,
  // which Initials can't return, so that even empty initials are written the first time.
  if (initials == said_ || !avatarInitials) return;
  said_ = initials;
  QueltTheme* theme = QueltThemes::Current();
  if (initials.empty()) {
    Text::Add(initials, 0xF0D3);
    if (theme && theme->typography.icons) avatarInitials->SetFont(*theme->typography.icons);
    avatarInitials->SetSize(24);
  } else {
    // The icon font may be set from a time without a name, so the font for letters is set again.
    if (initialsFont) avatarInitials->SetFont(*initialsFont);
    avatarInitials->SetSize(Text::Length(initials) == 1 ? 20 : 16);
  }
  avatarInitials->SetText(initials);
}

}  // namespace Quelt::UI
