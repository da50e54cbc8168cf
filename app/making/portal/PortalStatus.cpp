#include "app/making/portal/PortalStatus.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

PortalStatus& PortalStatus::Build(Node& parent) {
  Label& label = QueltUIFactory::Text(parent, "Status", TextRole::Body, "", "", Align::MiddleLeft);
  label.SetTags(false).SetWrap(true);  // it names files and titles
  return label.node().Add<PortalStatus>();
}

void PortalStatus::SetError(std::string_view words) { Say(words, Failed, Moment); }

void PortalStatus::Say(std::string_view words, Role role, float seconds) {
  if (*cor_) (*cor_)->Stop();
  Label& label = *node().Get<Label>();
  node().Get<QueltThemedText>()->SetColor(role);
  label.SetText(words);
  // The form grows by the height of the words, instead of being covered by them.
  const float height = words.empty() ? 0 : label.Preferred(label.box().width()).y;
  QueltUIFactory::Size(label).SetMinHeight(height);
  if (seconds > 0) cor_ = Run(ClearSoon(seconds));
}

Routine PortalStatus::ClearSoon(float seconds) {
  co_await RealSeconds(seconds);
  node().Get<Label>()->SetText("");
  node().Get<LayoutSize>()->SetMinHeight(0);
}
