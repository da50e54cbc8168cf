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
  Fit();
  if (seconds > 0) cor_ = Run(ClearSoon(seconds));
}

// The form grows by the height of the words, instead of being covered by them. On a page that opens, the width of the
// line isn't known yet.
void PortalStatus::Fit() {
  const Label& label = *node().Get<Label>();
  const float width = label.box().width();
  const float height = label.text().empty() || width < 1 ? 0 : label.Preferred(width).y;
  QueltUIFactory::Size(label).SetMinHeight(height);
}

Routine PortalStatus::ClearSoon(float seconds) {
  co_await RealSeconds(seconds);
  node().Get<Label>()->SetText("");
  Fit();
}
