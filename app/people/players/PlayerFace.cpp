#include "app/people/players/PlayerFace.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltAvatarPortrait.h"
#include "base/PerRoom.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::CreatorUI;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

constexpr int PortraitSize = 96;                          // pixels
constexpr Color PortraitWall{0.925f, 0.882f, 0.816f, 1};  // of the house

struct Portrait {
  std::string look;
  Own<RenderTarget> picture;
};
PerRoom<std::map<int32_t, Portrait>> portraits;
PerRun<int64_t> lastPortrait;

}  // namespace

Box& PlayerFace::Add(Node& parent, RoomPlayer& player, float size) {
  Box& place = Factory::Rect(parent, "Face");
  Factory::Size(place, size, size, 0, 0);
  Box& letters = CreatorUI::Initials(place, player.nickname, size);
  Image& disc = CreatorUI::Dot(place, PortraitWall, size);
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

void PlayerFace::OnEnable() { Run(Fetch()); }

// One in each frame: a list of many people holds nothing up.
Routine PlayerFace::Fetch() {
  while (*lastPortrait == Clock::Frame()) co_await NextFrame();
  const PlayerNetworkSetup* body = player_ ? AvatarOf(player_.Get()) : nullptr;
  if (!body) co_return;
  Portrait& face = portraits.Get()[player_->actor];
  if (!face.picture || face.look != body->AvatarUrl()) {
    *lastPortrait = Clock::Frame();
    face = {body->AvatarUrl(), QueltAvatarPortrait::Take(body, PortraitWall, PortraitSize)};
  }
  if (!face.picture) co_return;
  picture_->SetTexture(face.picture);
  disc_->SetActive(true);
  letters_->SetActive(false);
}
