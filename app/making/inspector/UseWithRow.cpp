/*
 * Puts a dropdown at the top of an inspector page and ties it to the useWith property of the
 * objects being edited. The closure show brings the property into the list, while the list's own
 * handler writes a choice to each object that ChangedBy names and then calls show. Property and
 * selection changes call show as well, so the list follows edits made elsewhere.
 */
#include "app/making/inspector/UseWithRow.h"

#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/inspector/QueltObjectParts.h"
#include "app/making/panels/InspectorTab.h"
#include "app/space/elements/QueltElementProps.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

namespace {

constexpr std::array<std::string_view, 3> Choices{"", "click", "both"};
constexpr const char* WayWords[]{"use.with.prompt", "use.with.click", "use.with.both"};

// A value other than these three shows as the first, and stays until somebody chooses.
int WayOf(const RuntimeMadeObject& object) {
  return CreatorLists::PlaceIn(Choices, QueltElementProps::Read(object.CurrentProps()).useWith);
}

}  // namespace

void UseWithRow::Add(Node& page, RuntimeMadeObject& object, const std::string& role) {
  Box& row = CreatorUI::LabelledRow(page, "use.with", InspectorTab::LabelWidth, "use.with.tip");
  DropDown& list = CreatorUI::Dropdown(
      row, {QueltLoc::Get(WayWords[0]), QueltLoc::Get(WayWords[1]), QueltLoc::Get(WayWords[2])}, WayOf(object), {});
  const Action<> show(&list, [&list, &page, thing = Ref<RuntimeMadeObject>(object), role] {
    // The listeners keep this closure, so the object may have ended by the time it runs. An open
    // list is left alone, or a change elsewhere would alter it while somebody is choosing.
    if (!thing || thing->Ended() || thing->beingDeleted || list.isOpen()) return;
    const int way = WayOf(*thing);
    // Compares positions, not stored words: two different unknown words both count as the first
    // and so agree.
    const bool same = std::ranges::all_of(QueltObjectParts::ChangedBy(page, *thing, role),
                                          [way](const RuntimeMadeObject* one) { return WayOf(*one) == way; });
    same ? list.SetQuietly(way) : list.ShowNone(QueltLoc::Get("inspector.varies"));
  });
  list.changed.Listen(Action<int>(&object, [&page, &object, role, show](int chosen) {
    for (RuntimeMadeObject* one : QueltObjectParts::ChangedBy(page, object, role)) {
      QueltObjectParts::Props(*one,
                              [&](QueltElementProps& props) { props.useWith = Choices[static_cast<size_t>(chosen)]; });
    }
    show();
  }));
  // The pages of other roles have the same choice, and it can be undone.
  object.PropsChanged.Listen(show);
  if (QueltEditPresenter::Instance)
    QueltEditPresenter::Instance->Session().SelectionsChanged.Listen(&list, [show](const auto&) { show(); });
  show();
  row.node().SetIndex(0);
}

}  // namespace Quelt::Creator
