/*
 * Shows a card with a title, the local person's name and face and, where they have one, their
 * role, and can have it shown on the devices of others. ShowTo calls Show for the local person and
 * sends a notice to the rest; the handler that Boot sets for that notice calls the same Show over
 * there. The modal is made at the first Show, kept for the run and only hidden on closing. Each
 * Show empties it and builds the card from the role and name of that moment, so an open card does
 * not follow later changes.
 */
#include "app/activity/roles/QueltNameBadge.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/home/lists/QueltProfileMenu.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/FaceDisc.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltAvatarPortrait.h"
#include "base/Text.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

constexpr const char* ShowNotice = "players.badge";
constexpr int Pixels = 256;
PerRun<Own<CreatorModal>> modal;

Image& Painted(Node& parent, const char* name, Color colour, float radius) {
  Image& panel = Factory::Panel(parent, name, ColorRole::Surface, radius);
  // The theme component goes before the fixed colour is set, so that the panel keeps this colour
  // and not that of ColorRole::Surface.
  if (auto* themed = panel.node().Get<UI::QueltThemedImage>()) DestroyNow(*themed);
  panel.SetColor(colour);
  return panel;
}

::Label& Ink(::Label& text, Color colour) {
  if (auto* themed = text.node().Get<UI::QueltThemedText>()) DestroyNow(*themed);
  text.SetColor(colour);
  text.SetAlign(AlignX::Center, AlignY::Middle);
  return text;
}

// The picture of the account; until it is there, or where there is none, the initials.
void AddPicture(Node& face, const std::string& name, Color colour) {
  const std::string initials = UI::QueltProfileMenu::Initials(name);
  ::Label& letters = Ink(CreatorUI::Words(face, initials.empty() ? "?" : initials, TextRole::Display), colour);
  const UserData* user = UserData::Instance.Get();
  ApiConnection* api = ApiConnection::Instance.Get();
  // The picture is that of UserData::Instance, whatever name was passed, so this fits one's own
  // badge only. Without a user, a picture or a connection the initials stay.
  if (!user || user->image.empty() || !api) return;
  Box& box = Factory::Rect(face, "Picture");
  CreatorUI::Loose(box);
  Factory::Stretch(box);
  auto& picture = box.node().Add<Image>();
  picture.pointerTarget = false;
  picture.SetKeepsAspect(true);
  picture.SetEnabled(false);
  api->getCachedImage(user->image, &picture, nullptr, {&picture, [&picture, api, words = Ref<::Label>(letters)] {
                                                         // The default image counts as nothing having come:
                                                         // the picture stays off and the letters stay on, so
                                                         // one of the two is seen and not both.
                                                         const bool came =
                                                             picture.sprite() && picture.sprite() != api->defaultImage;
                                                         picture.SetEnabled(came);
                                                         if (words) words->node().SetActive(!came);
                                                       }});
}

// One's own face, from the front.
void AddFace(Node& face, const std::string& name, Color colour) {
  const Own<RenderTarget> portrait =
      QueltAvatarPortrait::Take(PlayerNetworkSetup::Instance.Get(), FaceDisc::Wall, Pixels);
  if (!portrait) return AddPicture(face, name, colour);
  Box& picture = Factory::Rect(face, "Avatar");
  CreatorUI::Loose(picture);
  Factory::Stretch(picture);
  auto& shown = picture.node().Add<TextureImage>();
  shown.SetTexture(portrait);
  shown.pointerTarget = false;
}

}  // namespace

void QueltNameBadge::Boot() {
  // A notice carries the title alone; the receiver's own name and role fill the card. The second
  // function judges the sender.
  Net::OnNotice(
      ShowNotice, [](RoomPlayer*, const std::string& title) { Show(title); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"players_show_badge"}); });
  Net::KeepUntilHeard(ShowNotice);
  ScreenBusy::With->Add(&QueltNameBadge::IsOpen);
}

bool QueltNameBadge::IsOpen() { return *modal && (*modal)->IsShown(); }

void QueltNameBadge::ShowTo(const std::string& title, const std::vector<RoomPlayer*>& players) {
  for (RoomPlayer* player : players) {
    // A null entry stands for the local person, like Net::Me(); if both are listed, the second
    // card replaces the first.
    if (!player || player == Net::Me())
      Show(title);
    else
      Net::Notice(ShowNotice, title, player);
  }
}

void QueltNameBadge::Show(const std::string& title) {
  if (!*modal) {
    modal = CreatorUI::MakeModal("QueltNameBadge", "", 440);
    PlayPaper::Under(**modal);
    (*modal)->InPlay();
    (*modal)->head->node().SetActive(false);
    (*modal)->Closing.Listen(Action<>([] { (*modal)->Show(false); }));
  }
  CreatorModal& window = **modal;
  // Without this a second Show would put another badge and another button under the first.
  CreatorUI::Clear(*window.body);
  CreatorUI::Clear(*window.footer);
  const RoleDef* role = QueltPlayers::RoleDefOf();
  const Color colour = role ? role->Colour() : UI::QueltPaper::At(*window.body, ColorRole::Accent),
              ink = UI::QueltTheme::InkOn(colour);
  const std::string name = Net::NameOf(Net::Me());

  Image& badge = Factory::Panel(*window.body, "Badge", ColorRole::SurfaceRaised, 20);
  Factory::Column(badge, 14, {0, 0, 0, 26}, Align::UpperCenter).SetExpand(false, false);
  Image& band = Painted(badge, "Band", colour, 20);
  Factory::Column(band, 12, {20, 20, 14, 20}, Align::UpperCenter).SetExpand(false, false);
  Factory::FillWidth(band);
  // The radius of 5 is half the height of 10, which gives the slot round ends; black at 0.28 lets
  // the band's colour through.
  Factory::Size(Painted(band, "Slot", {0, 0, 0, 0.28f}, 5), 64, 10);
  Ink(CreatorUI::Words(band, Text::IsBlank(title) ? QueltLoc::Get("players.badge.title") : Text::Trim(title),
                       TextRole::Heading),
      ink);
  // The ring shows 6 units wide around the face: (140 - 128) / 2.
  constexpr float RingSize = 140, FaceSize = 128;
  Image& ring = CreatorUI::Dot(badge, colour, RingSize);
  ring.node().name = "Ring";
  Image& face = CreatorUI::Dot(ring, FaceDisc::Wall, FaceSize);
  face.node().name = "Face";
  for (Image* round : {&ring, &face}) round->SetSprite(UI::QueltSprites::Circle(Pixels));
  face.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({FaceSize, FaceSize});
  Factory::Column(face, 0, {}, Align::MiddleCenter).SetExpand(false, false);
  // The mask cuts what AddFace puts in, which is stretched over the square box, to the disc.
  face.node().Add<ShapeMask>();
  AddFace(face, name, colour);
  ::Label& who = CreatorUI::Words(badge, name, TextRole::Title);
  // Tags are off so that a name with angle brackets is shown as typed.
  who.SetTags(false).SetAlign(AlignX::Center, AlignY::Middle);
  Factory::Size(who, 320);
  if (role) CreatorUI::Pill(badge, role->Name(), colour, ink, TextRole::BodyStrong);
  Factory::FillWidth(CreatorUI::Button(*window.footer, "players.badge.ok", ButtonVariant::Primary, "",
                                       Action<>([] { (*modal)->Show(false); }), ControlSize::Large));
  window.Show(true);
}

}  // namespace Quelt::Creator
