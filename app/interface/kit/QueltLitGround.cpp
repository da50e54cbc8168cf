#include "app/interface/kit/QueltLitGround.h"

#include "app/interface/kit/QueltThemed.h"

namespace Quelt::UI {

namespace {

bool IsMuted(const QueltThemedText& words) {
  if (words.colorOverride != ColorRole::None) return words.colorOverride == ColorRole::TextMuted;
  const QueltTheme* theme = QueltThemes::Current();
  return theme && theme->Resolve(words.role).color == ColorRole::TextMuted;
}

}  // namespace

void QueltLitGround::Set(Node& card, bool lit) {
  auto* ground = card.Get<QueltLitGround>();
  if ((ground && ground->enabled()) == lit) return;
  if (!ground) ground = &card.Add<QueltLitGround>();
  ground->SetEnabled(lit);
  for (QueltThemedText* words : card.AllBelow<QueltThemedText>()) {
    if (words->enabled() && IsMuted(*words)) words->Apply();
  }
}

bool QueltLitGround::IsBelow(const Node& words) {
  const auto* ground = words.Above<QueltLitGround>();
  return ground && ground->enabled();
}

}  // namespace Quelt::UI
