/*
 * Shows a dot, an icon and the number of people online in a bar. Build makes the row and attaches
 * the component, which then asks the multiplayer client every few seconds and hides the row when
 * the client isn't in the lobby.
 */
#include "app/home/lists/spaces/QueltPresenceCount.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

QueltPresenceCount& QueltPresenceCount::Build(Node& bar) {
  Box& row = Factory::Rect(bar, "Online");
  // Fully transparent, it gives the whole row a surface, including the gaps between dot, icon and
  // number.
  row.node().Add<Image>([](Image& area) { area.SetColor({0, 0, 0, 0}); });
  Factory::Row(row, 6, {8, 8, 0, 0});
  Image& dot = Factory::Rect(row, "Dot").node().Add<Image>();
  dot.SetSprite(QueltSprites::Circle(64));
  dot.node().Add<QueltThemedImage>([](QueltThemedImage& themed) { themed.role = ColorRole::Success; });
  Factory::Size(dot, 8, 8);
  QueltTheme* theme = QueltThemes::Current();
  const Color quiet = theme ? theme->palette.textSecondary : Color{1, 1, 1, 1};
  QueltIconSprites::Make(row, "Person", "person", 18, quiet);
  Label& count = Factory::Text(row, "Count", TextRole::BodySmall, "", "-", Align::MiddleLeft);
  count.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  count.SetWrap(false);
  row.node().Add<QueltTooltipTarget>([](QueltTooltipTarget& tip) { tip.key = "home.online.tip"; });
  // Hidden until the first look has found the client in the lobby.
  row.SetOffstage(true);
  return row.node().Add<QueltPresenceCount>([&](QueltPresenceCount& made) { made.label_ = count; });
}

void QueltPresenceCount::OnLateFrame() {
  // Runs each frame but mostly returns here: after a look at 10.0 seconds, the next comes at 13.0.
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + Every;
  RoomClient& client = Multiplayer::Client();
  const bool known = client.state() == RoomClient::State::Lobby;
  // A count of 0 is shown as 1, because whoever reads it is online too.
  label_->SetText(known ? std::to_string(std::max(client.online(), 1u)) : "-");
  node().Get<Box>()->SetOffstage(!known);  // what stands beside it doesn't move
}

}  // namespace Quelt::UI
