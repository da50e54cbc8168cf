/*
 * Fills the inspector page of a path, either with the path as a whole or with one of its stops.
 * Which of them it is depends on the stop that the path has highlighted: OpenStop sets that and
 * asks for a rebuild, and Show reads it. Edits pass through Change, which first stores a pace
 * still pending from the slider and then hands over to Edit. Tick stores that pace once the slider
 * is let go and keeps the figures of the path page up to date.
 */
#include "app/activity/paths/PathTab.h"

#include "app/activity/flow/ThingInfo.h"
#include "app/activity/paths/MovePlan.h"
#include "app/activity/paths/QueltPathDrawer.h"
#include "app/activity/paths/QueltPathPreview.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/widgets/lists/QueltReorder.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/KeepsName.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltReorder;

namespace {

constexpr float WalkSpeed = 1.4f, LeastPace = 0.25f, MostPace = 3, LongestWait = 3600;  // metres a second, seconds
constexpr Color Marked{1, 0.92f, 0.016f, 1};
constexpr std::array<const char*, 4> Faces{StopDef::FaceKeep, StopDef::FacePoint, StopDef::FaceTowards,
                                           StopDef::FaceAngle};

// A pace of 0 or less counts as 1, and others are brought into the range of the slider.
float Pace(const StopDef& stop) { return stop.pace > 0 ? std::clamp(stop.pace, LeastPace, MostPace) : 1; }
// Rounds to steps of 0.05: 1.23 becomes 24.6, then 25, then 1.25.
float ToStep(float pace) { return static_cast<float>(Numbers::RoundToInt(pace * 20)) / 20; }
std::string Say(float pace) { return QueltLoc::Get("paths.stop.paceValue", {UI::QueltNumbers::Say(pace, "0.##")}); }

constexpr float RowHeight = 36;

Label& OneLine(Label& label, float width = -1, float share = 1) {
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(label, width, 22, share).SetMinWidth(0);
  return label;
}

}  // namespace

// ---- for others

void PathTab::OpenStop(QueltPath& path, int stop) {
  // The highlight has to be set before the rebuild, because Show picks the page by it. With -1 the
  // page of the whole path opens.
  path.Highlight(stop);
  QueltInspectorTabs::OpenSoon(QueltPath::Kind);
  QueltInspectorTabs::Rebuild(QueltPath::Kind);
}

float PathTab::WalkTime(const QueltPath& path) {
  // Without a line there is nothing to measure, and the time is 0 even if stops have waits.
  if (!path.Line()) return 0;
  const auto& spans = path.Line()->spans();
  const auto& stops = path.block().stops;
  float seconds = 0;
  for (size_t i = 0; i < stops.size(); ++i) {
    seconds += std::max(stops[i].wait, 0.0f);
    // Span i begins at stop i and takes the pace of that stop: 14 metres at pace 2 are 5 seconds.
    // The last stop of an open line has no span and adds only its wait. The spans are counted
    // once, however often the path repeats.
    if (i < spans.size()) seconds += spans[i].Length() / (WalkSpeed * Pace(stops[i]));
  }
  return seconds;
}

std::string PathTab::Meta(const StopDef& stop) {
  std::string words;
  const auto add = [&](const std::string& word) { words += (words.empty() ? "" : " · ") + word; };
  // Only what differs from a plain stop is named, so one without a wait, at pace 1 and with no
  // facing of its own gives an empty text.
  if (stop.wait > 0.01f) add(QueltLoc::Get("paths.stop.meta.wait", {Numbers::RoundToInt(stop.wait)}));
  if (std::abs(stop.pace - 1) > 0.01f)
    add(QueltLoc::Get("paths.stop.meta.pace", {UI::QueltNumbers::Say(stop.pace, "0.##")}));
  if (stop.FaceKind() != std::string_view(StopDef::FaceKeep)) add(QueltLoc::Get("paths.stop.meta.face"));
  return words;
}

void PathTab::AddMotion(Node& page, std::string_view labelKey, const std::optional<std::string>& chosen,
                        const Action<std::optional<std::string>>& pick) {
  // The field for motions is a hook that may not be set; then the page has no such row at all.
  if (!*motionField) return;
  // The field deals in plain text, so no choice is shown as an empty text, and an empty answer is
  // passed on as nullopt.
  Box& row = CreatorUI::LabelledRow(page, labelKey, InspectorTab::LabelWidth, std::string(labelKey) + ".tip");
  (*motionField)(row, chosen.value_or(""),
                 [pick](const std::string& motion) { pick(motion.empty() ? std::nullopt : std::optional(motion)); });
}

// ---- the page

template <class F>
void PathTab::Change(F change, bool rebuild) {
  KeepPace();  // of this stop: the next change may be that another one takes its place
  Edit(change, rebuild);
}

template <class F>
void PathTab::ChangeStop(F change, bool rebuild) {
  Change(
      [&](PathBlock& block) {
        // The index is tested when the edit is made, as the list may have become shorter since the
        // page was built. An index outside it leaves the path unchanged.
        if (stop_ >= 0 && stop_ < static_cast<int>(block.stops.size())) change(block.stops[static_cast<size_t>(stop_)]);
      },
      rebuild);
}

// A preview may end by itself.
std::string PathTab::Said(const RuntimeMadeObject& object) const {
  const auto* path = object.node().Get<QueltPath>();
  // The added mark makes the text differ between a path that is playing and one that is not, so
  // the end of a preview can be noticed from it.
  return FeatureTab::Said(object) + (path && QueltPathPreview::IsRunning(*path) ? ">" : "");
}

void PathTab::KeepPace() {
  if (!wantedPace_) return;
  // The pending pace is emptied before the edit, because ChangeStop goes through Change, which
  // calls KeepPace again. If it were still set, the two would call each other without end.
  const float pace = *std::exchange(wantedPace_, std::nullopt);
  ChangeStop([&](StopDef& stop) { stop.pace = pace; });
}

void PathTab::Show(Node& page, QueltPath& path) {
  // This has to come before stop_ is replaced below, since the pace is written to the stop that
  // stop_ names.
  if (open_ == &path) KeepPace();  // the person has left the page of its stop
  // Remembers which stop of this same path was on show, to tell a way back from a fresh opening.
  // For another path it is -1.
  const int before = open_ == &path ? stop_ : -1;
  if (open_ && !(open_ == &path)) open_->Highlight(-1);
  open_ = path;
  // A highlight past the end of the list, as can be left when stops are removed, falls back to the
  // page of the path.
  stop_ = path.highlighted() < static_cast<int>(path.block().stops.size()) ? path.highlighted() : -1;
  // The labels belonged to the page before. While this is null Tick leaves the figures alone, and
  // AddFacts sets it again on the page of the path.
  length_ = nullptr;
  wantedPace_ = std::nullopt;
  if (stop_ < 0) {
    ShowPath(page);
    if (before >= 0) ShowRow(page, before);
    return;
  }
  ShowStop(page);
  // The list is scrolled only on arriving from the page of the path or from another path. When a
  // stop's page is rebuilt after an edit, the person stays where they were.
  if (auto* list = before < 0 ? page.Above<ScrollView>() : nullptr) list->SetPosition({0, 1});
}

// Who comes back from a stop goes on where it is listed.
void PathTab::ShowRow(Node& page, int stop) {
  // The rows are named from 1, as in AddStopRow, and the two have to agree. A stop that was
  // deleted from the end has no row, and then nothing is scrolled.
  const Node* row = page.Find("StopRow" + std::to_string(stop + 1));
  if (!row) return;
  Layout::Update();  // it is new
  UI::QueltTabKey::ScrollIntoView(row->Get<Box>(), 0);
}

void PathTab::ShowPath(Node& page) {
  const PathBlock& block = feature()->block();
  AddNameHead(page, feature()->element(), "paths.kind.path", CreatorUI::C(ColorRole::Warning, Marked),
              "paths.path.namePlaceholder", feature()->Name());
  CreatorUI::Field(CreatorUI::LabelledRow(page, "paths.group", InspectorTab::LabelWidth, "paths.group.tip"),
                   "paths.group.none", block.group,
                   {this, [this](const std::string& typed) {
                      Change([&](PathBlock& changed) { changed.group = Text::Trim(typed); });
                    }});
  AddTools(page);
  // The pointer to the member serves for reading the present word and for writing the new one, so
  // shape and repeat share this code.
  const auto choose = [&](std::string_view key, std::initializer_list<std::string_view> words,
                          std::string PathBlock::* field) {
    FormRows::WordButtons(page, key, words, block.*field, {this, [this, field](const std::string& word) {
                                                             Change([&](PathBlock& changed) { changed.*field = word; });
                                                           }});
  };
  choose("paths.shape", {PathBlock::Straight, PathBlock::Smooth}, &PathBlock::shape);
  choose("paths.repeat", {PathBlock::Once, PathBlock::Loop, PathBlock::BackAndForth}, &PathBlock::repeat);
  AddFacts(page);
  AddStops(page);
  AddTry(page);
}

void PathTab::AddTools(Node& page) {
  CreatorUI::Overline(page, "paths.draw");
  using Mode = QueltPathDrawer::Mode;
  constexpr std::tuple<Mode, const char*, const char*, const char*> Tools[]{
      {Mode::Click, "paths.draw.click", "ads_click", "paths.draw.click.tip"},
      {Mode::Record, "paths.draw.record", "directions_walk", "paths.draw.record.tip"},
      {Mode::Chain, "paths.draw.chain", "link", "paths.draw.chain.tip"}};
  for (const auto& [mode, key, icon, tip] : Tools) {
    Factory::FillWidth(CreatorUI::Button(page, key, ButtonVariant::Secondary, icon,
                                         {this,
                                          [this, mode] {
                                            // The path is looked up again at the click, since it
                                            // may be gone by then.
                                            if (feature()) QueltPathDrawer::Begin(*feature(), mode);
                                          }},
                                         ControlSize::Small, tip));
  }
}

void PathTab::AddFacts(Node& page) {
  Box& row = CreatorUI::Row(page, "Facts", 8, 64);
  const auto fact = [&](std::string_view key) { return CreatorUI::StatTile(row, "-", key).node().Below<Label>(); };
  length_ = fact("paths.fact.length");
  time_ = fact("paths.fact.time");
  count_ = fact("paths.fact.stops");
  // Fills in the figures at once, which would otherwise read "-" until the next tick.
  Tick(feature()->element());
}

void PathTab::Tick(RuntimeMadeObject&) {
  if (!feature()) return;
  // While the slider is held the pace stays pending, so that a drag ends in one edit of the path
  // instead of one for each value it passes.
  if (pace_ && !pace_->held()) KeepPace();
  // The page of a stop has no figures, so only the pace above matters there.
  if (!length_) return;
  length_->SetText(QueltLoc::Get("paths.fact.metres", {Numbers::RoundToInt(feature()->Length())}));
  time_->SetText(QueltLoc::Get("paths.fact.seconds", {Numbers::RoundToInt(WalkTime(*feature()))}));
  count_->SetText(std::to_string(feature()->block().stops.size()));
}

void PathTab::AddStops(Node& page) {
  constexpr float Gap = 6;
  constexpr int FewRows = 4;
  // At least one row is counted even for an empty list, which keeps the number of gaps from going
  // below 0.
  const int count = static_cast<int>(feature()->block().stops.size()), shown = std::clamp(count, 1, FewRows);
  CreatorUI::List list = CreatorUI::Scroll(page, "Stops");
  list.content.node().Get<ColumnLayout>()->SetSpacing(Gap);
  // Three stops take 3 * 36 + 2 * 6 = 120. Six stops show four rows, 162, and 22 more are added
  // below, which leaves room for part of the fifth.
  const float rows = RowHeight * static_cast<float>(shown) + Gap * static_cast<float>(shown - 1);
  Factory::Size(list.view, -1, count == 0 ? 40 : rows + (count > FewRows ? 22 : 0), 1);
  if (count == 0) CreatorUI::Hint(list.content, "paths.stops.none");
  for (int i = 0; i < count; ++i) AddStopRow(list.content, i);
}

void PathTab::AddStopRow(Node& list, int index) {
  const StopDef& stop = feature()->block().stops[static_cast<size_t>(index)];
  std::string words = QueltLoc::Get("paths.stop.row", {index + 1});
  if (stop.Linked()) {
    // The link is an id, and its point may have been deleted. The row then says that the point is
    // missing, in place of a name.
    const QueltPoint* point = QueltPoints::Get(*stop.point);
    const std::string name = point ? UI::QueltDefaultNames::Show(point->Name()) : "";
    words += " · " + (name.empty() ? QueltLoc::Get("paths.stop.missingPoint") : name);
  }
  Box& row = ListRow(list, "StopRow" + std::to_string(index + 1), RowHeight,
                     {feature(), [path = feature(), index] { OpenStop(*path, index); }});
  UI::QueltTooltipTarget::Explain(&row, "paths.stop.open.tip");
  OneLine(CreatorUI::Words(row, words, TextRole::BodySmall));
  OneLine(CreatorUI::Words(row, Meta(stop), TextRole::Caption, ColorRole::TextMuted), 130, 0)
      .SetAlign(AlignX::Right, AlignY::Middle);
  // A move asks for a rebuild because each row keeps the index that it was built with. After a
  // change of order the old rows would open the wrong stops.
  QueltReorder::On(&row, "stops",
                   {this,
                    [this](int from, int to) {
                      Change([&](PathBlock& changed) { QueltReorder::Move(changed.stops, from, to); }, true);
                    }},
                   true);
}

void PathTab::AddTry(Node& page) {
  Box& row = CreatorUI::Row(page, "Try", 8, 44);
  OneLine(CreatorUI::Label(row, "paths.try", TextRole::Caption, ColorRole::TextSecondary));
  // Decides the look of the button and lets a running preview be stopped even when fewer than two
  // stops are left; to start one, two are needed.
  const bool plays = QueltPathPreview::IsRunning(*feature());
  CreatorUI::Button(row, plays ? "paths.try.stop" : "paths.try.play",
                    plays ? ButtonVariant::Secondary : ButtonVariant::Primary, plays ? "stop" : "play_arrow",
                    {feature(),
                     [path = feature()] {
                       // Asked again at the click, because the preview may have ended since the
                       // button was made.
                       if (QueltPathPreview::IsRunning(*path))
                         QueltPathPreview::Stop();
                       else
                         QueltPathPreview::Play(*path);
                       QueltInspectorTabs::Rebuild(QueltPath::Kind);
                     }},
                    ControlSize::Medium, "paths.try.tip")
      .SetInteractable(plays || feature()->block().stops.size() > 1);
}

// ---- one stop

void PathTab::ShowStop(Node& page) {
  const StopDef stop = feature()->block().stops[static_cast<size_t>(stop_)];
  Box& head = CreatorUI::Row(page, "Head", 8, 36);
  WayBack::Add(head, "paths.stop.back", {feature(), [path = feature()] { OpenStop(*path, -1); }}, ControlSize::Small);
  CreatorUI::Spring(head);
  const Color colour = CreatorUI::C(ColorRole::Warning, Marked);
  CreatorUI::Pill(head, QueltLoc::Get("paths.stop.of", {stop_ + 1, static_cast<int>(feature()->block().stops.size())}),
                  colour.WithAlpha(0.16f), colour);
  AddPlace(page, stop);
  Box& wait = CreatorUI::LabelledRow(page, "paths.stop.wait", InspectorTab::LabelWidth, "paths.stop.wait.tip");
  CreatorUI::Field(wait, "", UI::QueltNumbers::Say(stop.wait, "0.#"),
                   {this,
                    [this](const std::string& typed) {
                      float seconds = 0;
                      // Text that is no number leaves the wait as it was.
                      if (!UI::QueltNumbers::TryParse(typed, seconds)) return;
                      // The rebuild shows what was really stored: 5000 typed comes back as 3600,
                      // and a negative number as 0.
                      ChangeStop([&](StopDef& changed) { changed.wait = std::clamp(seconds, 0.0f, LongestWait); },
                                 true);
                    }},
                   90, true);
  CreatorUI::Label(wait, "paths.stop.seconds", TextRole::BodySmall, ColorRole::TextMuted);
  AddMotion(page, "paths.stop.motion", stop.anim, {this, [this](const std::optional<std::string>& motion) {
                                                     ChangeStop([&](StopDef& changed) { changed.anim = motion; });
                                                   }});
  AddFacing(page, stop);
  Factory::Divider(page);
  AddPace(page, stop);
  AddStopTools(page);
}

void PathTab::AddPlace(Node& page, const StopDef& stop) {
  std::vector<QueltPoint*> points = QueltPoints::All();
  // A stable sort keeps points of equal name in the order in which All lists them.
  std::ranges::stable_sort(points, [](auto* a, auto* b) { return Text::Order(a->Name(), b->Name()) < 0; });
  // Both lists run in parallel, but words gets one entry more at its end, for the stop's own spot.
  // An index equal to the number of ids therefore means that spot.
  std::vector<std::string> words, ids;
  for (const QueltPoint* point : points) {
    words.push_back(QueltLoc::Get("paths.stop.placePoint", {UI::QueltDefaultNames::Show(point->Name())}));
    ids.push_back(point->Id());
  }
  words.push_back(QueltLoc::Get("paths.stop.ownSpot"));
  // For a stop without a link nothing is found, and the distance to the end is just the index of
  // its own spot: 3 where there are three points.
  const auto linked = std::ranges::find(ids, stop.point.value_or(""));
  const bool isGone = stop.Linked() && linked == ids.end();  // then each place can be chosen, its own spot, too
  CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "paths.stop.place", InspectorTab::LabelWidth), words,
                      isGone ? -1 : static_cast<int>(linked - ids.begin()),
                      {this, [this, ids](int chosen) {
                         // The ids are captured by value, so the chosen index is matched with the
                         // list that was on show, even if points have come or gone since.
                         ChangeStop(
                             [&](StopDef& changed) {
                               if (static_cast<size_t>(chosen) < ids.size()) {
                                 changed.point = ids[static_cast<size_t>(chosen)];
                                 // A linked stop gives up its own position, so that it has only
                                 // one source for where it is.
                                 changed.pos.reset();
                                 return;
                               }
                               // The position is read while the link is still there, so the stop
                               // stays where its point was. Clearing the link first would lose
                               // that place.
                               changed.SetOwn(QueltPath::PositionOf(changed));
                               changed.point.reset();
                               // Facing as the point does needs a point, so without one the stop
                               // goes back to keeping its direction.
                               if (changed.FaceKind() == std::string_view(StopDef::FacePoint)) changed.face.reset();
                             },
                             true);
                       }});
  CreatorUI::Hint(page, stop.Linked() ? "paths.stop.linked.hint" : "paths.stop.own.hint");
}

void PathTab::AddFacing(Node& page, const StopDef& stop) {
  const std::string_view kind = stop.FaceKind();
  const auto look = [this](Json face) {
    ChangeStop(
        [&](StopDef& changed) {
          // No value at all stands for keeping the direction, so a null handed in only clears what
          // was there.
          changed.face.reset();
          if (!face.is_null()) changed.face = std::move(face);
        },
        true);
  };
  FieldName(page, "paths.stop.facing");
  const auto buttons = CreatorUI::ChoiceGrid(
      page, "Facing",
      {"paths.stop.face.keep", "paths.stop.face.point", "paths.stop.face.towards", "paths.stop.face.angle"},
      CreatorLists::PlaceIn(Faces, kind), 2,
      {this,
       [look, kind](int chosen) {
         // Pressing the kind that is already chosen must do nothing, or the thing or angle set for
         // it would be replaced by an empty one.
         if (Faces[static_cast<size_t>(chosen)] == kind) return;
         // The entries follow the order of Faces and of the buttons. Towards starts without a
         // thing and angle at 0, to be filled in with the controls below.
         const Json faces[]{Json(), StopDef::FacePoint, {{StopDef::FaceTowards, ""}}, {{StopDef::FaceAngle, 0}}};
         look(faces[chosen]);
       }},
      {"paths.stop.face.keep.tip", stop.Linked() ? "paths.stop.face.point.tip" : "paths.stop.face.point.off",
       "paths.stop.face.towards.tip", "paths.stop.face.angle.tip"});
  // The second button is for facing as the point does, which is open only to a stop linked to one.
  buttons[1]->SetInteractable(stop.Linked());

  if (kind == StopDef::FaceTowards) {
    std::vector<std::string> names = ObjectSelectorRegistry::GetDisplayNames();
    const Node* thing = ThingInfo::Find(AsText(PartOf(*stop.face, StopDef::FaceTowards)).value_or(""));
    auto chosen = std::ranges::find(names, ObjectSelectorRegistry::LabelOf(thing));
    // If no thing is set, or it is gone or not in the list, a prompt is put in front and shown as
    // chosen. The result of insert has to be taken, because inserting makes the earlier iterator
    // invalid.
    if (!thing || chosen == names.end()) chosen = names.insert(names.begin(), QueltLoc::Get("paths.stop.face.pick"));
    CreatorUI::Dropdown(page, names, static_cast<int>(chosen - names.begin()),
                        {this, [look, names](int at) {
                           if (const Node* faced = ObjectSelectorRegistry::GetObject(names[static_cast<size_t>(at)]))
                             look({{StopDef::FaceTowards, ThingInfo::KeyOf(faced)}});
                         }});
  } else if (kind == StopDef::FaceAngle) {
    const Json& angle = PartOf(*stop.face, StopDef::FaceAngle);
    Box& row = CreatorUI::LabelledRow(page, "paths.stop.face.angleValue", InspectorTab::LabelWidth);
    // An angle stored as something other than a number is shown as 0.
    CreatorUI::Field(row, "", Numbers::Format(angle.is_number() ? angle.get<float>() : 0, "0"),
                     {this,
                      [look](const std::string& typed) {
                        float degrees = 0;
                        // Any angle is brought into the range from 0 up to, but not including,
                        // 360: -90 becomes 270 and 450 becomes 90.
                        if (UI::QueltNumbers::TryParse(typed, degrees))
                          look({{StopDef::FaceAngle, degrees - 360 * std::floor(degrees / 360)}});
                      }},
                     90, true);
    CreatorUI::Label(row, "paths.stop.degrees", TextRole::BodySmall, ColorRole::TextMuted);
  }
}

void PathTab::AddPace(Node& page, const StopDef& stop) {
  // Moving the slider only notes the pace; Tick or the next edit writes it to the stop. The label
  // rounds in the same way, so it shows the value that will be stored.
  pace_ = CreatorUI::SliderRow(
      page, "paths.stop.pace", LeastPace, MostPace, Pace(stop), [](float pace) { return Say(ToStep(pace)); },
      {this, [this](float pace) { wantedPace_ = ToStep(pace); }}, InspectorTab::LabelWidth);
  CreatorUI::Hint(page, "paths.stop.pace.hint");
}

void PathTab::MoveStop(int to) {
  const int from = stop_;
  // Change stores a pending pace first, while stop_ still names the stop at its old index, and
  // only then is the order changed.
  Change([&](PathBlock& changed) { QueltReorder::Move(changed.stops, from, to); });
  // The page follows the stop to its new index; otherwise it would show the one that took its
  // place.
  OpenStop(*feature(), to);
}

void PathTab::AddStopTools(Node& page) {
  Box& row = CreatorUI::Row(page, "Tools", 8, 36);
  const int count = static_cast<int>(feature()->block().stops.size());
  const auto addMove = [&](const char* key, const char* icon, int by) {
    QueltButton& button = CreatorUI::Button(row, key, ButtonVariant::Secondary, icon,
                                            {this, [this, by] { MoveStop(stop_ + by); }}, ControlSize::Small);
    Factory::FillWidth(button);
    // The first stop cannot go earlier nor the last one later, and a single stop can do neither,
    // so MoveStop gets only indices inside the list.
    button.SetInteractable(stop_ + by >= 0 && stop_ + by < count);
  };
  addMove("paths.stop.earlier.tip", "arrow_upward", -1);
  addMove("paths.stop.later.tip", "arrow_downward", 1);
  CreatorUI::Button(page, "paths.stop.delete", ButtonVariant::Ghost, "delete",
                    {this, [this] {
                       const int gone = stop_;
                       Change([&](PathBlock& changed) {
                         // Tested inside the edit, against the list as it is at that moment.
                         if (gone < static_cast<int>(changed.stops.size()))
                           changed.stops.erase(changed.stops.begin() + gone);
                       });
                       // The stop is gone, so the page of the path is opened; the old index would
                       // now mean the stop after it.
                       OpenStop(*feature(), -1);
                     }});
}

}  // namespace Quelt::Creator
