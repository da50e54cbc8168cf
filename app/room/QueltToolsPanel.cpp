/*
 * Builds the card of tools beside the rail and keeps its rows in step with the tools. Build makes
 * it closed, with the headings in place; Open sets its place and scale, shows it and runs OnFrame
 * at once, which adds rows, switches them and sizes the list while the card is open. Rows and
 * headings are children of the list, found by tool id or heading key, and their order there is the
 * order on the card. A row stays once made and is only switched off.
 */
#include "app/room/QueltToolsPanel.h"

#include "app/interface/notices/GroundOfBars.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/room/QueltSharedHud.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// The parts of the list, from above: what one does oneself, what changes the scene for all, and what only makers use.
enum class Part : uint8_t { Own, Scene, Making };
struct Heading {
  Part part;
  const char* key;
};
constexpr Heading Headings[] = {{Part::Own, ""}, {Part::Scene, "tools.scene"}, {Part::Making, "tools.making"}};

// The first test wins: a rail tool without a wrist row counts as Making even if it leads. A card
// tool without one goes on to the second test.
Part PartOf(const RoomTool& tool) {
  using enum RoomTool::OnWrist::Row;
  if (tool.group == RoomTool::Group::Rail && tool.WristRow() == None) return Part::Making;
  return tool.leads || tool.WristRow() == Leading ? Part::Scene : Part::Own;
}

// The key is also the node's name, by which OnFrame finds the heading again.
void AddHeading(Node& list, const char* key) {
  Box& room = Factory::Rect(list, key);
  Factory::Row(room, 0, {7, 7, 12, 4});
  Quelt::Creator::CreatorUI::Overline(room, key);
}

}  // namespace

QueltToolsPanel& QueltToolsPanel::Build(Node& screen) {
  constexpr char32_t CloseGlyph = 0xE5CD;
  Image& card = Factory::Panel(screen, "ToolsCard", ColorRole::Surface, 16);
  card.box().SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({Width, 260});
  card.node().SetActive(false);
  card.node().Add<GroundOfBars>();
  // Left out of the layout, or the column would stack the outline above the head.
  Factory::Size(Factory::Outline(card, "Edge", ColorRole::Border, 16)).SetIgnored(true);
  Factory::Column(card, 0, {0, 0, 0, 12});
  card.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  card.node().Add<QueltAppear>([](QueltAppear& rise) { rise.distance = 14; });
  QueltToolsPanel& panel = screen.Add<QueltToolsPanel>();
  panel.card_ = card.box();
  ScreenPieces::Add(card.box());

  Box& head = Factory::Rect(card, "Head");
  Factory::Row(head, 10, {18, 10, 8, 8});
  Factory::Size(head, -1, 52, 1);
  Factory::Size(Factory::Text(head, "Title", TextRole::Subheading, "tools.title", "", Align::MiddleLeft), -1, 26, 1);
  Factory::IconButton(head, "HideLeftMenu", CloseGlyph, "common.close", ControlSize::Small, ButtonVariant::Ghost)
      .clicked.Listen(Action<>(&panel, [&panel] { panel.Open(false); }));
  Factory::Size(Factory::Divider(card, "HeadRule"), -1, 1, 1);
  ScrollView& view = Factory::ScrollView(card, "Scroll View");
  panel.view_ = view;
  panel.list_ = view.content();
  Factory::Column(*view.content(), 4, {10, 10, 10, 0}).SetExpand(true, false);

  Box& nothing = Factory::Rect(*panel.list_, "Empty");
  Factory::Column(nothing, 10, {0, 0, 18, 18}, Align::MiddleCenter).SetExpand(false, false);
  Factory::Size(nothing, -1, 148);
  Quelt::Creator::LitStage::Sign(nothing, "tune", 52);
  Label& line = Factory::Text(nothing, "Line", TextRole::BodySmall, "tools.empty", "", Align::MiddleCenter);
  line.node().Get<QueltThemedText>()->SetColor(ColorRole::TextMuted);
  Factory::Size(line, 220, 46);
  panel.nothing_ = nothing.node();
  for (const Heading& heading : Headings) {
    if (*heading.key) AddHeading(panel.list_->node(), heading.key);
  }
  return panel;
}

void QueltToolsPanel::Toggle() {
  if (Instance) Instance->Open(!IsOpen());
}

void QueltToolsPanel::Open(bool open) {
  if (open == IsOpen()) return;
  if (open) {
    constexpr float OnTablets = 1.25f;  // as large as the bars, it would hide half of whoever plays
    const float growth = QueltPhoneSize::IsTablet() ? OnTablets : QueltSharedHud::Growth();
    const Node* opener = QueltSharedHud::Find(QueltSharedHud::Bar::Rail, "Tools");
    // How far the button's top lies below the rail's, before scaling: with its pivot at -95 and
    // its top edge 29 above that, 95 - 29 = 66. The rail is scaled, hence the factor Growth below.
    const float down = opener ? -opener->Get<Box>()->rect().top() - opener->Get<Box>()->anchoredPosition().y : 0;
    card_->SetAnchoredPosition(QueltSharedHud::BesideRail(100) -
                               Vector2{0, std::max(down, 0.0f) * QueltSharedHud::Growth()});
    card_->node().SetLocalScale(One * growth);
  }
  card_->node().SetActive(open);
  // Fills and sizes the list in the same step that shows it; after closing, it returns at once.
  OnFrame();
  if (!open) return;
  view_->Stop();
  view_->SetPosition({0, 1});
}

void QueltToolsPanel::AddRow(const KeptTool& tool) {
  QueltButton& row = Factory::Button(*list_, tool->id, tool->label.empty() ? tool->tip : tool->label,
                                     ButtonVariant::Ghost, ControlSize::Medium, 0xE429);
  row.ShowPicture(tool->icon);
  Factory::FillWidth(row.node());
  row.label->SetAlign(AlignX::Left, AlignY::Middle);
  if (QueltPhoneSize::IsPhone()) row.label->SetWrap(true).SetMaxLines(2);  // a long name in large letters
  Factory::FillWidth(row.label->node());
  // The card closes before the tool acts, so a press that opens it again isn't undone.
  row.clicked.Listen(Action<>(this, [this, tool] {
    Open(false);
    RoomTools::Press(tool);
  }));
}

void QueltToolsPanel::OnFrame() {
  if (!IsOpen()) return;
  bool any = false;
  const Node* last = nothing_.Get();
  for (const auto& [part, key] : Headings) {
    Node* heading = list_->node().Child(key);
    if (heading) last = heading;
    bool anyHere = false;
    for (const KeptTool& tool : RoomTools::Of(RoomTool::Group::Rail, RoomTool::Group::Card)) {
      if (PartOf(*tool) != part) continue;
      const bool shown = tool->IsShown() && (tool->group == RoomTool::Group::Card || QueltSharedHud::IsFolded(tool));
      anyHere = anyHere || shown;
      Node* row = list_->node().Child(tool->id);
      if (!row && shown) {
        AddRow(tool);
        row = list_->node().Child(tool->id);
        // AddRow appends at the end, so the row has to move behind the last node passed. With the
        // empty sign at 0 and two headings at 1 and 2, the first row of Own goes to 1 and pushes
        // both headings down.
        row->SetIndex(last->index() + 1);
      }
      if (!row) continue;
      if (row->active() != shown) row->SetActive(shown);
      last = row;
    }
    if (heading && heading->active() != anyHere) heading->SetActive(anyHere);
    any = any || anyHere;
  }
  if (nothing_->active() == any) nothing_->SetActive(!any);
  constexpr float Around = 65, Below = 20;  // the card ends above the lower edge of the screen
  // The card hangs from the top, so its y is negative. Around is the head's 52, the rule's 1 and
  // the padding of 12. With a parent 720 high, y at -100 and a scale of 1.25: (720 - 100 - 20) /
  // 1.25 - 65 = 415.
  const float room = (card_->node().parent()->Get<Box>()->height() + card_->anchoredPosition().y - Below) /
                         card_->node().localScale().y -
                     Around;
  // The inner clamp keeps the upper bound from falling below LowestList, which std::clamp
  // requires.
  const float wanted = std::clamp(Layout::Preferred(*list_, 1), LowestList, std::clamp(room, LowestList, HighestList));
  Factory::Size(*view_, -1, wanted, 1);
}
