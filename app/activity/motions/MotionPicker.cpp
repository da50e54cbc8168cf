#include "app/activity/motions/MotionPicker.h"

#include "app/activity/motions/MotionPictures.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/Picker.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

namespace {

constexpr const char* None = "none";

Picker::Row RowOf(const QueltAnimations::Entry& entry) {
  return {.id = entry->IsMine() ? entry->id : "anim:" + entry->id,
          .name = entry->Name(),
          .line = entry->loop ? UI::QueltLoc::Get("motions.goesOn")
                              : UI::QueltLoc::Get("motions.seconds", {Numbers::Format(entry->PlayLength(), "0.#")}),
          .picture = [entry] { return MotionPictures::Of(entry); }};
}

std::vector<Picker::Group> Groups(const std::string& category, bool orNone) {
  std::vector<Picker::Group> groups;
  if (orNone) groups.push_back({"", {{.id = None, .name = UI::QueltLoc::Get("motions.none"), .icon = "block"}}});
  Picker::Group mine{"motions.yours", {}};
  std::vector<std::string_view> categories(QueltAnimations::Categories.begin(), QueltAnimations::Categories.end());
  std::ranges::stable_partition(categories, [&](std::string_view one) { return one == category; });
  const std::vector<QueltAnimations::Entry> all = QueltAnimations::All();
  for (const QueltAnimations::Entry& entry : all) {
    if (entry->IsMine()) mine.rows.push_back(RowOf(entry));
  }
  if (!mine.rows.empty()) groups.push_back(std::move(mine));
  for (const std::string_view one : categories) {
    Picker::Group group{"motions.category." + std::string(one), {}};
    for (const QueltAnimations::Entry& entry : all) {
      if (!entry->IsMine() && entry->category == one) group.rows.push_back(RowOf(entry));
    }
    groups.push_back(std::move(group));
  }
  return groups;
}

Task<> AddMine(std::string category, bool orNone) {
  co_await QueltAnimations::Library().LoadMine();
  if (Picker::IsOpen() && !QueltAnimations::Library().Mine().empty()) Picker::Update(Groups(category, orNone));
}

// Outlives neither the list nor the card beside it.
struct Shown final : Object {
  Ref<QueltMotionPreview> preview;
};

}  // namespace

void MotionPicker::Open(Box& field, Setup setup) {
  auto shown = Make<Shown>();
  const bool known = QueltAnimations::Library().MineRead();
  const std::string chosen = QueltAnimations::IsLibrary(setup.chosen) || setup.chosen.empty()
                                 ? std::string(QueltAnimations::Bare(setup.chosen))
                                 : "anim:" + std::string(QueltAnimations::Bare(setup.chosen));
  Picker::Open(field, {.groups = Groups(setup.category, setup.orNone),
                       .chosen = chosen.empty() && setup.orNone ? None : chosen,
                       .pick = [pick = setup.pick](const std::string& id) { pick(id == None ? "" : id); },
                       .mark =
                           [shown](const std::string& id) {
                             if (shown->preview) shown->preview->Play(id == None ? "" : id);
                           },
                       .beside =
                           [shown, look = setup.look](Node& card) {
                             constexpr int Sharp = 2;  // pixels a unit
                             constexpr auto Width = static_cast<int>(Picker::BesideWidth);
                             shown->preview = QueltMotionPreview::Make(card, Width * Sharp, Width * Sharp * 7 / 5);
                             if (!look.empty()) shown->preview->Show(look);
                           }});
  if (!known) AddMine(setup.category, setup.orNone).Forget();
}

}  // namespace Quelt::Creator
