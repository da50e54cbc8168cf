/*
 * Builds the inspector page of a zone: its shape and sizes, whom it notices, its own switch and a
 * card for each effect. The controls start from the zone's saved block and hand their changes to
 * Edit as small functions that work on the block. A card sums up its effect and leads to the
 * window where ZoneWindows offers the details. While the page stands, Tick renews the size words,
 * which only a floor has.
 */
#include "app/activity/zones/ZoneTab.h"

#include "app/activity/zones/ZoneFloorDrawer.h"
#include "app/activity/zones/ZoneWindows.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/KeepsName.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// Typed sizes are brought into this range before they are rounded: 0.05 is raised to 0.2 and 500
// is lowered to 200.
constexpr float Least = 0.2f, Most = 200;  // metres
constexpr size_t FewCorners = 13;          // an outline with more is a circle
constexpr std::array Shown{ZoneBlock::Hidden, ZoneBlock::OnFloor, ZoneBlock::Outlined};

const std::vector<std::vector<std::string>>& Notices() {
  using B = ZoneBlock;
  // The place of a set is the number that the dropdown hands back, and its words joined with "_"
  // end a translation key. So a new order inside a set needs a new key.
  static const std::vector<std::vector<std::string>> sets{{B::Players},
                                                          {B::Players, B::Characters},
                                                          {B::Players, B::Characters, B::Objects},
                                                          {B::Characters},
                                                          {B::Objects}};
  return sets;
}

Label& OneLine(Label& label) {
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  // The least width of 0 lets the label become narrower than its text, which is when the ellipsis
  // is needed.
  Factory::Size(label, -1, -1, 1).SetMinWidth(0);
  return label;
}

}  // namespace

// A shape that becomes a floor keeps its outline.
void ZoneTab::ChangeKind(ZoneBlock& block, const char* kind) {
  ZoneShape& shape = block.shape;
  // Three corners or more are an outline that was set before. It is left alone, so a floor that
  // was turned into a box gets its drawn outline back when it becomes a floor again.
  if (kind == std::string_view(ZoneShape::Floor) && shape.Corners().size() < 3) {
    std::vector<Vector2> outline = shape.Outline();
    const float r = shape.radius;
    // A circle would give a floor with too many corners to handle, so the square around it is
    // taken: radius 2 gives corners at -2 and 2, four metres a side.
    if (outline.size() >= FewCorners) outline = {{-r, -r}, {r, -r}, {r, r}, {-r, r}};
    // Outline and height are asked for while kind still names the old shape; kind must change
    // last.
    shape.height = shape.Height();
    shape.SetCorners(outline);
  }
  shape.kind = kind;
}

void ZoneTab::Show(Node& page, QueltZone& zone) {
  const ZoneBlock block = zone.block();
  AddNameHead(page, zone.element(), block.effects.keepOut.on ? "zones.kind.keepOut" : "zones.kind.zone", zone.Colour(),
              "zones.namePlaceholder", zone.Name());
  CreatorUI::Keys shapes;
  std::vector<std::string> keys;
  for (const char* kind : ZoneShape::All) keys.push_back(std::string("zones.shape.") + kind);
  for (const std::string& key : keys) shapes.push_back(key);
  CreatorUI::ChoiceGrid(page, "Shape", shapes, CreatorLists::PlaceIn(ZoneShape::All, block.shape.kind), 2,
                        {this, [this](int chosen) {
                           // The number chosen is a place in ZoneShape::All, the list from which
                           // the choices were made.
                           Edit([&](ZoneBlock& now) { ChangeKind(now, ZoneShape::All[static_cast<size_t>(chosen)]); },
                                true);
                         }});
  AddSizes(page);
  if (!DeviceManager::IsMobile()) CreatorUI::Hint(page, "zones.handles.hint");
  AddNotices(page);
  // This is the saved switch. A value that somebody has set in the room during play still
  // outweighs it, as ZoneState::Switched shows.
  CreatorUI::SwitchRow(page, "zones.on", "zones.on.hint", block.on,
                       {this, [this](bool on) { Edit([&](ZoneBlock& now) { now.on = on; }); }});
  Factory::Divider(page);
  CreatorUI::Overline(page, "zones.inside");
  for (const std::string_view effect : ZoneState::Effects) AddEffect(page, effect);
}

void ZoneTab::AddSizes(Node& page) {
  // A copy for filling the fields. The handlers below don't use it: they get the shape from the
  // block that Edit gives them, so a change to one side doesn't bring back old values of the
  // others.
  const ZoneShape shape = feature()->block().shape;
  Box& row = CreatorUI::Row(page, "Sizes", 8, 58);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  const auto add = [&](const char* key, float value, auto set) {
    // The handler runs long after this method has returned, so it holds a copy of set and nothing
    // that lives only here.
    FormRows::Cell(row, key, value, {this, [this, set](float typed) {
                                       const float metres = ZoneShape::Round(std::clamp(typed, Least, Most));
                                       Edit([&](ZoneBlock& now) { set(now.shape, metres); }, true);
                                     }});
  };
  const auto addSide = [&](const char* key, int axis) {
    // Only one axis is replaced. In a box of 2 by 1 by 4, typing 3 for the width gives 3 by 1 by
    // 4.
    add(key, shape.BoxSize()[axis], [axis](ZoneShape& now, float metres) {
      Vector3 size = now.BoxSize();
      size[axis] = metres;
      now.SetBoxSize(size);
    });
  };
  const auto setRadius = [](ZoneShape& now, float metres) { now.radius = metres; };
  const auto setHeight = [](ZoneShape& now, float metres) { now.height = metres; };
  // The label of the page before must not be written to any more. Shapes other than a floor leave
  // this empty, and Tick then does nothing.
  size_ = nullptr;
  if (shape.kind == ZoneShape::Cylinder) {
    add("zones.size.radius", shape.radius, setRadius);
    add("zones.size.height", shape.height, setHeight);
  } else if (shape.kind == ZoneShape::Sphere) {
    add("zones.size.radius", shape.radius, setRadius);
  } else if (shape.kind == ZoneShape::Floor) {
    add("zones.size.height", shape.height, setHeight);
    size_ = CreatorUI::Words(page, feature()->SizeWords(), TextRole::Caption, ColorRole::TextMuted);
    CreatorUI::Button(AmongFields(page, LabelWidth), "zones.floor.draw", ButtonVariant::Secondary, "ads_click",
                      {this,
                       [this] {
                         // The zone may be gone by the time the button is pressed.
                         if (feature()) ZoneFloorDrawer::Begin(*feature());
                       }},
                      ControlSize::Small, "zones.floor.draw.tip");
  } else {
    // Axis 1 is the height, so width and depth are 0 and 2.
    addSide("zones.size.width", 0);
    addSide("zones.size.depth", 2);
    addSide("zones.size.heightShort", 1);
  }
}

void ZoneTab::Tick(RuntimeMadeObject&) {
  if (size_ && feature()) size_->SetText(feature()->SizeWords());
}

void ZoneTab::AddNotices(Node& page) {
  const ZoneBlock& block = feature()->block();
  std::vector<std::string> words;
  // Stays -1 if the block's kinds match none of the sets, such as players with objects but without
  // characters.
  int chosen = -1;
  for (const auto& set : Notices()) {
    words.push_back(QueltLoc::Get("zones.notices." + Text::Join(set, "_")));
    // Equal size and every kind found make the sets equal in whatever order the block lists them.
    // This counts on the block naming no kind twice.
    const bool same = set.size() == block.notices.size() &&
                      std::ranges::all_of(set, [&](const std::string& kind) { return block.Notices(kind); });
    // The words of this set have just been added, so the last place is its own: 2 words make it 1.
    if (same) chosen = static_cast<int>(words.size()) - 1;
  }
  const FormRows rows(page, InspectorTab::LabelWidth);
  rows.Pick(
      "zones.notices", words, chosen,
      {this, [this](int at) { Edit([&](ZoneBlock& now) { now.notices = Notices()[static_cast<size_t>(at)]; }); }});
  rows.Word("zones.shown", Shown, block.shown,
            {this, [this](const std::string& shown) { Edit([&](ZoneBlock& now) { now.shown = shown; }); }});
}

// ---- what it does

void ZoneTab::AddEffect(Node& page, std::string_view effect) {
  const std::string name(effect), summary = Summary(effect);
  // One action serves the card, the settings button and the switch. It keeps the effect's name as
  // a string of its own, since the view passed in need not live that long, and asks for the zone
  // only when it runs.
  const Action<> open(this, [this, name] {
    if (feature()) ZoneWindows::Open(*feature(), name);
  });
  Box& card = ListRow(page, "Effect_" + name, -1, open);
  Factory::Row(card, 8, {12, 12, 6, 6});
  Box& column = CreatorUI::Column(card, "Words", 0);
  Factory::Size(column, -1, -1, 1).SetMinWidth(0);
  OneLine(CreatorUI::Label(column, "zones.effect." + name, TextRole::BodyStrong));
  CreatorUI::Words(column, summary, TextRole::Caption, ColorRole::TextSecondary).SetWrap(true).SetMaxLines(2);
  // The caption stops after two lines; the tooltip has the whole summary.
  if (auto* tip = UI::QueltTooltipTarget::Explain(&card, "zones.effect." + name + ".hint")) tip->SetText(summary);
  CreatorUI::IconButton(card, "Settings", "tune", "zones.effect.settings.tip", open, ControlSize::Small);
  Toggle& toggle = Factory::Switch(card, "Switch", "");
  Factory::Size(toggle, 52, 32, 0);
  // Showing the saved state must not count as a change, or building the page would record an edit
  // and open a window for each effect that is on.
  toggle.SetQuietly(ZoneState::Saved(*feature(), effect));
  toggle.changed.Listen(Action<bool>(this, [this, name, open](bool on) {
    // The edit comes before the window, which reads the saved switch when it is filled and would
    // otherwise show the effect as off.
    Edit([&](ZoneBlock& now) { ZoneWindows::Switch(now, name, on); }, true);
    if (on) open();
  }));
}

// Describes the saved settings, whether or not the effect is on. Whatever isn't voice, message or
// ambient gets the words for keeping out.
std::string ZoneTab::Summary(std::string_view effect) const {
  const ZoneEffects& effects = feature()->block().effects;
  if (effect == ZoneState::Voice)
    return QueltLoc::Get(effects.voice.falloff == VoiceEffect::Fade ? "zones.voice.summary.fade"
                                                                    : "zones.voice.summary.flat");
  if (effect == ZoneState::Message) {
    const std::string title = effects.message.title.Get();
    if (title.empty()) return QueltLoc::Get("zones.message.summary.empty");
    return QueltLoc::Get(
        effects.message.show == MessageEffect::Always ? "zones.message.summary.always" : "zones.message.summary.once",
        {title, Text::Lower(QueltLoc::Get("zones.message.style." + effects.message.style))});
  }
  if (effect == ZoneState::Ambient) {
    // A missing sound and an empty one are the same here. A sound without a name gets a general
    // word instead.
    if (effects.ambient.sound.value_or("").empty()) return QueltLoc::Get("zones.ambient.summary.empty");
    return QueltLoc::Get("zones.ambient.summary",
                         {effects.ambient.soundName.value_or(QueltLoc::Get("zones.ambient.aSound")),
                          UI::QueltNumbers::Say(effects.ambient.fade, "0.#")});
  }
  return QueltLoc::Get(effects.keepOut.starts == KeepOutEffect::Open ? "zones.effect.keepOut.opened"
                                                                     : "zones.effect.keepOut.hint");
}

}  // namespace Quelt::Creator
