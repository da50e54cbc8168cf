/*
 * Shows a round portrait of a person in place of their initials and keeps it current. Add builds
 * both and starts with the initials; Fetch then looks about once a second for the person's body,
 * takes a picture when the worn model is new, and swaps the initials for the disc. Pictures are
 * kept per actor for the room, so that several faces of one person share one. A frame number
 * common to them all spreads the taking over frames.
 */
#include "app/people/players/PlayerFace.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FaceDisc.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltAvatarPortrait.h"
#include "app/people/players/QueltMaterialize.h"
#include "base/PerRoom.h"
#include "base/Text.h"
#include "engine/animation/Animator.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::CreatorUI;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

constexpr int PortraitSize = 160;  // pixels; four times as many as are mostly seen, so that its copies stay sharp

// The model is remembered beside its picture to tell when another avatar is worn.
struct Portrait {
  Ref<Node> model;  // that was worn
  Own<RenderTarget> picture;
};
PerRoom<std::map<int32_t, Portrait>> portraits;
PerRun<int64_t> lastPortrait;

}  // namespace

Box& PlayerFace::Add(Node& parent, RoomPlayer& player, float size) {
  Box& place = Factory::Rect(parent, "Face");
  Factory::Size(place, size, size, 0, 0);
  Box& letters = CreatorUI::Initials(place, player.nickname, size);
  Image& disc = CreatorUI::Dot(place, Quelt::Creator::FaceDisc::Wall, size);
  disc.node().Add<ShapeMask>();
  for (Box* part : {&letters, &disc.box()}) {
    CreatorUI::Loose(*part);
    part->SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({size, size});
  }
  disc.node().SetActive(false);
  Box& picture = Factory::Rect(disc, "Picture");
  Factory::Stretch(picture);
  auto& shown = picture.node().Add<TextureImage>();
  shown.pointerTarget = false;
  place.node().Add<PlayerFace>([&](PlayerFace& face) {
    face.player_ = player;
    face.disc_ = disc.node();
    face.letters_ = letters.node();
    face.picture_ = shown;
  });
  return place;
}

Box& PlayerFace::AddFor(Node& parent, const std::string& account, std::string_view name, float size) {
  using Net = Quelt::Creator::QueltCreatorNet;
  const std::vector<RoomPlayer*>& people = Net::EveryoneNow();
  const auto here = std::ranges::find(people, account, &Net::AccountOf);
  // An empty account must not count as found: it would match somebody whose own account is empty.
  if (!account.empty() && here != people.end()) return Add(parent, **here, size);
  Box& letters = CreatorUI::Initials(parent, name, size);
  Factory::Size(letters, size, size, 0, 0);
  return letters;
}

std::string PlayerFace::NameBeside(const RoomPlayer& player) {
  using Net = Quelt::Creator::QueltCreatorNet;
  const std::string name = Net::NameOf(&player);
  const auto same = std::ranges::count_if(
      Net::EveryoneNow(), [&](const RoomPlayer* other) { return Text::EqualIgnoringCase(Net::NameOf(other), name); });
  // The person in question is counted too if they are in the list, hence more than one. "Ada" and
  // "ada" count as the same name.
  return same > 1 ? name + "  #" + Net::AccountOf(&player) : name;
}

void PlayerFace::OnEnable() { Run(Fetch()); }

// Avatars come later than people do, and change.
Routine PlayerFace::Fetch() {
  for (;; co_await RealSeconds(1)) {
    while (*lastPortrait == Clock::Frame()) co_await NextFrame();  // a list of many people holds nothing up
    // The body is looked up anew on each round, for it may have gone during the wait. From here to
    // the setting of lastPortrait nothing waits, so no two faces take a picture in one frame.
    const PlayerNetworkSetup* body = player_ ? AvatarOf(player_.Get()) : nullptr;
    if (!body || !body->model()) continue;
    Portrait& face = portraits.Get()[player_->actor];
    if (!face.picture || face.model.Get() != body->model()) {
      const auto* shape = body->node().Get<QueltMaterializeRun>();
      if (shape && shape->IsUnderWay()) continue;  // they may have no head yet
      *lastPortrait = Clock::Frame();
      face = {Ref<Node>(body->model()), QueltAvatarPortrait::Face(*body->model(), body->node().Below<Animator>(),
                                                                  Quelt::Creator::FaceDisc::Wall, PortraitSize)};
    }
    // Without a picture the initials stay, and the next round tries again.
    if (!face.picture) continue;
    picture_->SetTexture(face.picture);
    disc_->SetActive(true);
    letters_->SetActive(false);
  }
}
