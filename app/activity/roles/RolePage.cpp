// The page of one role in the players panel: how it looks, where its people arrive, what they may do and get.
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/roles/OutfitPictures.h"
#include "app/activity/roles/QueltAccessories.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/roles/QueltOutfitPreview.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/HintApart.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltTick.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/KeepsName.h"
#include "app/making/panels/TypeOver.h"
#include "app/making/saving/SavedLine.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/interface/canvas/WrapLayout.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Panel = QueltPlayerSetupPanel;

namespace {

// The width of the labels, shared by the tabs so that their controls line up.
constexpr float Labels = 190;
// The tool ids are stored in the role and also complete the text keys "players.tool.", so a new
// one needs its text too.
constexpr std::array<std::string_view, 4> Tools{"notebook", "camera", "scanner", "calculator"},
    Scores{RoleCan::ScoresScene, RoleCan::ScoresOwn, RoleCan::ScoresAll, RoleCan::ScoresNone};

Box& Section(Node& page, float spacing = 10) { return CreatorUI::Column(page, "Section", spacing); }

// Changes the role whose page is open, if it is still there.
template <class F>
auto Sets(Panel& panel, F set, bool redraw = false) {
  // Looks the role up at each change and keeps no reference to it, because it may have been
  // deleted or moved since the control was built. The panel itself is held by reference and has to
  // outlive the control. Pass redraw where the change adds or removes other controls.
  return [&panel, set, redraw](const auto& value) {
    RoleDef* role = panel.Role();
    if (!role) return;
    set(*role, value);
    panel.Changed(redraw);
  };
}

// The hint is found under the same key with ".hint" added, so both texts have to exist.
void Switch(Panel& panel, Node& page, std::string key, bool on, void (*set)(RoleDef&, bool)) {
  CreatorUI::SwitchRow(page, key, key + ".hint", on, Action<bool>(&panel, Sets(panel, set)));
}

std::vector<std::string> TagOptions(const RoleDef& role) {
  // The order is fixed: BuildLook marks entry 1 for the name alone and reads the index back in the
  // same way.
  return {QueltLoc::Get("players.role.tag.nameRole", {role.Name()}), QueltLoc::Get("players.role.tag.name")};
}

Task<> ShowWorn(std::string accessory, Ref<Image> into) {
  const Own<Sprite> picture = co_await OutfitPictures::Of(std::move(accessory));
  // The page may have been redrawn while the picture was loading, so the image is checked after
  // the wait. If either is missing, the icon stays as it was.
  if (!picture || !into) co_return;
  CreatorUI::Loose(*into);
  Factory::Stretch(into->box());
  // White takes away the ink that coloured the icon; the picture would be tinted with it
  // otherwise.
  into->SetSprite(picture).SetKeepsAspect(true).SetColor({1, 1, 1, 1});
}

std::vector<QueltPoint*> Arrivals(const std::string& role) {
  std::vector<QueltPoint*> points = QueltPoints::All();
  // Keeps only arrival points that name this role. A point without any roles isn't listed, even if
  // it is one for arriving.
  std::erase_if(points, [&](const QueltPoint* point) {
    return !point->block().spawn || !std::ranges::count(point->block().roles, role);
  });
  return points;
}

}  // namespace

void Panel::BuildRole(Node& body, Node& footer) {
  // Not checked for null, so the role has to exist before this page is drawn. The reference serves
  // for building only; the handlers look the role up again.
  const RoleDef& role = *Role();
  modal_->title->SetText(role.Name());
  modal_->Kicker(QueltLoc::Get("players.role.kicker"));
  // With no role open, the next drawing shows the overview. Here it is only noted that one is due,
  // so the page isn't torn down within the click on one of its own buttons.
  const Action<> back(this, [this] {
    role_.clear();
    redraw_ = true;
  });
  WayBack::ToPage(*modal_, "players.role.back", back);
  Box& heading = CreatorUI::Row(*modal_->title->node().parent(), "NameHead", 10, 40);
  heading_ = heading.node();
  dot_ = CreatorUI::Dot(heading, role.Colour(), 26, false);
  TextField& name = CreatorUI::Field(heading, "players.role.namePlaceholder", role.Name(),
                                     {this,
                                      [this](const std::string& typed) {
                                        RoleDef* now = Role();
                                        // A blank name is never stored. The role keeps its last
                                        // good one while the field is empty, and KeepsName below
                                        // can fetch that.
                                        if (!now || Text::IsBlank(typed)) return;
                                        UI::WriteForAll(now->name, QueltLoc::Language(), Text::Trim(typed));
                                        modal_->title->SetText(now->Name());
                                        // The options contain the role's name. The list exists on
                                        // the first tab only, so it may be missing here.
                                        if (tags_) tags_->SetOptions(TagOptions(*now));
                                        Changed();
                                      }},
                                     320);
  // Uses a copy of the id, since role_ is already empty once somebody has gone back to the
  // overview.
  KeepsName(name, [this, id = role_] {
    const RoleDef* kept = draft_->Role(id);
    return kept ? kept->Name() : std::string();
  });
  // new_ is emptied whichever role is drawn, so this happens at most once for an added role and
  // not at each redraw.
  if (std::exchange(new_, "") == role_) TypeOver(name);
  Box& head = CreatorUI::Row(body, "Head", 10, 44);
  // The names have to stand in the order of the enum Tab, as its value is used as the index and
  // the index is turned back into it.
  CreatorUI::Tabs(head, "Tabs",
                  {"players.role.tab.look", "players.role.tab.where", "players.role.tab.can", "players.role.tab.does"},
                  static_cast<int>(tab_), {this, [this](int index) {
                                             tab_ = static_cast<Tab>(index);
                                             redraw_ = true;
                                           }});
  CreatorUI::Spring(head);
  UI::QueltButtonGround::Set(CreatorUI::IconButton(head, "Delete", "delete", "players.role.delete.tip",
                                                   {this, [this] { DeleteRole(role_).Forget(); }}),
                             UI::QueltButtonGround::Kind::Grave);

  Box& columns = CreatorUI::Row(body, "Columns", 24, 640, Align::UpperLeft);
  columns.node().Get<RowLayout>()->SetExpand(false, true);
  Box& stage = CreatorUI::Card(columns, "Preview");
  Factory::Size(stage, 440, -1, 0);
  constexpr float UnderFeet = 0.28f;  // of its height
  LitStage::Paint(*stage.node().Get<Image>(), 14, UnderFeet);
  stage.node().Add<UI::QueltPaper>();
  // The preview belongs to this page and is made again with it, so it needs to be shown its role
  // at once.
  preview_ = QueltOutfitPreview::Make(stage);
  ShowPreview();
  CreatorUI::Label(stage, "players.role.previewOn", TextRole::Caption, ColorRole::TextSecondary)
      .SetAlign(AlignX::Center, AlignY::Middle);
  CreatorUI::List list = CreatorUI::Scroll(columns, "Tab" + std::to_string(static_cast<int>(tab_)));
  Factory::Size(list.view.node(), -1, -1, 1);
  Node& page = CreatorUI::Column(list.content, "Page", 20);
  switch (tab_) {
    case Tab::Look: BuildLook(page); break;
    case Tab::Where: BuildWhere(page); break;
    case Tab::Can: BuildCan(page); break;
    case Tab::Does: BuildDoes(page); break;
  }
  SavedLine::Add(footer, {.kind = PlayersSetup::Block, .entry = role_}, back);
  CreatorUI::Button(footer, "common.done", ButtonVariant::Primary, "check", back);
}

void Panel::ShowPreview() {
  // The first team stands in for all of them, so that a role in team colours can be seen in one.
  // This has to be called after changes of colour that don't redraw the page.
  if (preview_ && Role()) preview_->Show(*Role(), draft_->HasTeams() ? &draft_->teams[0] : nullptr);
}

void Panel::BuildRows(Node& page, Tab tab, std::string_view noneKey) {
  bool any = false;
  // Other features' rows come in the order in which they were added, each in a section of its own.
  // The hint appears only if this tab has none.
  for (const Row& row : *rows_) {
    if (row.tab != tab) continue;
    row.build(Section(page), *this);
    any = true;
  }
  if (!any) CreatorUI::Hint(page, noneKey);
}

// ---- how it looks

void Panel::BuildLook(Node& page) {
  // The controls set up directly here save without a redraw, so one that is being typed in isn't
  // replaced. Whatever else shows their value has to be updated by hand, as the dot and the
  // preview are below.
  const RoleDef& role = *Role();
  CreatorUI::Overline(page, "players.role.about");
  CreatorUI::Area(page, "players.role.descPlaceholder", role.desc.Get(),
                  {this, Sets(*this, [](RoleDef& to, const std::string& typed) { to.desc.Set(typed); })}, 76);
  Box& places = CreatorUI::LabelledRow(page, "players.role.places", Labels, "players.role.places.tip");
  // One function serves both limits, through a pointer to the member. The handler copies that
  // pointer, because it runs long after this function has ended.
  const auto field = [&](std::string_view key, int value, int RoleLimit::* limit) {
    CreatorUI::Label(places, key, TextRole::BodySmall);
    PlacesField(places, "players.role.places.any", value,
                {this, Sets(*this, [limit](RoleDef& to, int count) { to.limit.*limit = count; })});
  };
  field("players.role.places.room", role.limit.room, &RoleLimit::room);
  // Without teams the field is only hidden; a limit set earlier stays in the role.
  if (draft_->HasTeams()) field("players.role.places.perTeam", role.limit.perTeam, &RoleLimit::perTeam);
  CreatorUI::SwitchRow(page, "players.role.host", "players.role.host.hint", role.host,
                       {this, Sets(*this, [this](RoleDef& to, bool on) {
                          // At most one role is the host. The loop clears the mark everywhere,
                          // this role included, and lets the one that had it count again. If A is
                          // the host and B is switched on, A ends up counted and B not; switching
                          // A off just runs the loop and makes A counted.
                          for (RoleDef& one : draft_->roles) {
                            if (std::exchange(one.host, false)) one.can.counted = true;  // like everybody again
                          }
                          to.host = on;
                          if (on) to.can.counted = false;
                        })});
  Factory::Divider(page);
  BuildAccessories(page);
  CreatorUI::Swatches(CreatorUI::LabelledRow(page, "players.role.colour", Labels, "players.role.colour.tip"),
                      {CreatorUI::Palette.begin(), CreatorUI::Palette.end()}, role.color,
                      {this, Sets(*this, [this](RoleDef& to, const std::string& colour) {
                         // The colour shows in three places: the swatches, the dot by the name and
                         // the figure. The last two are brought up to date here.
                         to.color = colour;
                         if (dot_) dot_->SetColor(to.Colour());
                         ShowPreview();
                       })});
  if (draft_->HasTeams())
    CreatorUI::SwitchRow(page, "players.role.teamColour", "players.role.teamColour.hint",
                         role.outfit.tint == RoleOutfit::TintTeam, {this, Sets(*this, [this](RoleDef& to, bool on) {
                                                                      to.outfit.tint = on ? RoleOutfit::TintTeam
                                                                                          : RoleOutfit::TintRole;
                                                                      ShowPreview();
                                                                    })});
  // The comparison gives 0 or 1, which is the place of the entry in TagOptions.
  tags_ = CreatorUI::Dropdown(CreatorUI::LabelledRow(page, "players.role.tag", Labels, "players.role.tag.tip"),
                              TagOptions(role), role.outfit.tag == RoleOutfit::TagName,
                              {this, Sets(*this, [](RoleDef& to, int index) {
                                 to.outfit.tag = index == 1 ? RoleOutfit::TagName : RoleOutfit::TagNameRole;
                               })});
  HintApart(page, "players.role.outfit.hint");
}

void Panel::BuildAccessories(Node& page) {
  CreatorUI::Overline(page, "players.role.outfit");
  Box& grid = CreatorUI::Grid(page, "Accessories", {UI::QueltPhoneSize::IsPhone() ? 180.0f : 148.0f, 144}, 10);
  for (const Accessory& accessory : QueltAccessories::All()) {
    // The role holds the ids of what is worn, and the page is redrawn after each click, so this is
    // worked out only once per card.
    const bool worn = std::ranges::count(Role()->outfit.accessories, accessory.id);
    Box& card = CreatorUI::Card(grid, "Acc_" + accessory.id, ColorRole::SurfaceSunken, 12, 8, 6);
    card.node().Get<ColumnLayout>()->SetAlign(Align::MiddleCenter);
    Box& stage = CreatorUI::Card(card, "Picture", ColorRole::SurfaceSunken, 8, 0, 0);
    Factory::Size(stage, -1, 100, 1);
    LitStage::Paint(*stage.node().Get<Image>(), 8);
    stage.node().Get<ColumnLayout>()->SetAlign(Align::MiddleCenter);
    Image& icon = CreatorUI::Icon(stage, accessory.icon, 32);  // until there is a picture
    icon.SetColor(LitStage::Ink);
    // The icon and the tick let clicks through to the button that covers the whole card.
    icon.pointerTarget = false;
    // Each picture comes in its own time, and the page doesn't wait for any of them.
    ShowWorn(accessory.id, icon).Forget();
    Box& name = CreatorUI::Row(card, "Name", 6, 20, Align::MiddleCenter);
    const ColorRole colour = worn ? ColorRole::TextPrimary : ColorRole::TextSecondary;
    CreatorUI::Label(name, accessory.nameKey, TextRole::Caption, colour);
    UI::QueltTick::Before(name.node(), worn, CreatorUI::C(colour)).pointerTarget = false;
    if (worn) ShowChosen(card);
    auto& button = card.node().Add<Button>();
    button.clicked.Listen(Action<>(this, [this, id = accessory.id] {
      RoleDef* role = Role();
      if (!role) return;
      // Erasing tells whether it was worn: if nothing was removed, it is put on. The redraw then
      // brings the tick, the frame and the figure up to date together.
      if (!std::erase(role->outfit.accessories, id)) role->outfit.accessories.push_back(id);
      Changed(true);
    }));
    UI::QueltTooltipTarget::Explain(&button, "players.role.accessory.tip");
  }
}

// ---- where its people arrive

void Panel::BuildWhere(Node& page) {
  CreatorUI::Overline(page, "players.where.title");
  // These are read from the points in the scene and not from the draft, so an arrival point
  // changed elsewhere shows up the next time the page is drawn.
  const std::vector<QueltPoint*> arrivals = Arrivals(role_);
  if (arrivals.empty()) CreatorUI::Hint(page, "players.where.none");
  for (QueltPoint* point : arrivals) {
    std::vector<std::string> teams;
    for (const std::string& id : point->block().teams) {
      // Teams that the draft doesn't know are passed over. Without any names left, the line below
      // speaks of all teams.
      if (const TeamDef* team = draft_->Team(id)) teams.push_back(team->Name());
    }
    Box& card = CreatorUI::Card(page, "Spawn", ColorRole::SurfaceSunken, 12, 8, 0);
    Box& row = CreatorUI::Row(card, "Line", 10, 28);
    CreatorUI::Dot(row, CreatorUI::C(ColorRole::Success), 10);
    CreatorUI::Words(row, UI::QueltDefaultNames::Show(point->Name()), TextRole::BodyStrong);
    CreatorUI::Words(row, teams.empty() ? QueltLoc::Get("players.where.allTeams") : Text::Join(teams, ", "),
                     TextRole::Caption, ColorRole::TextMuted);
    CreatorUI::Spring(row);
    RuntimeMadeObject& element = point->element();
    // The action hangs on the element and not on the panel, since the element is what it refers
    // to. The window closes first, so that it doesn't cover what is being shown.
    CreatorUI::IconButton(row, "Show", "visibility", "players.where.show.tip",
                          {&element,
                           [&element] {
                             Close();
                             (*CreatorEdit::choose)(element, true);
                           }},
                          ControlSize::Small);
  }
  CreatorUI::Button(CreatorUI::Row(page, "Add", 10, 42), "players.where.add", ButtonVariant::Secondary,
                    "add_location_alt", {this, [this] { AddArrival().Forget(); }}, ControlSize::Medium,
                    "players.where.add.tip");
  CreatorLinks::ToTool(page, "players.where.hint", "points");
}

Task<> Panel::AddArrival() {
  const RoleDef* role = Role();
  if (!role) co_return;
  // The place is taken before the wait below, so the point stands where its maker was when they
  // clicked, even if they have moved on since.
  const CreatorEdit::Spot spot = CreatorEdit::Standing();
  PointBlock block;
  block.name = QueltLoc::Get("players.where.pointName", {role->Name()});
  block.spawn = true;
  // This is the last use of the role: after the wait the pointer may be stale, so all that is
  // needed goes into the block now.
  block.roles = {role->id};
  Ref<RuntimeMadeObject> made =
      co_await QueltRecords::Create(QueltPoint::Kind, Record::ToTree(block, Record::Blocks), block.name, spot.place,
                                    Quaternion::Around(Up, spot.heading));
  // If it fails, the window stays open and the page is as it was, ready for another try.
  if (!made) co_return UI::QueltToasts::ShowKey("paths.createFailed", UI::ToastKind::Error);
  UI::QueltToasts::ShowKey("players.where.added", UI::ToastKind::Success);
  Close();
  co_await CreatorEdit::SelectNew(made, QueltPoint::Kind, true);
}

// ---- what they may do

void Panel::BuildCan(Node& page) {
  const RoleDef& role = *Role();
  CreatorUI::Overline(page, "players.can.title");
  Box& tools = Section(page);
  CreatorUI::Label(tools, "players.can.tools", TextRole::BodyStrong);
  CreatorUI::Hint(tools, "players.can.tools.hint");
  Box& row = Factory::Rect(tools, "Tools");
  row.node().Add<WrapLayout>([](WrapLayout& made) { made.SetSpacing({8, 8}); });
  Factory::FillWidth(row);
  for (const std::string_view tool : Tools) {
    QueltButton& chip = CreatorUI::Button(row, "players.tool." + std::string(tool), ButtonVariant::Secondary, "", {},
                                          ControlSize::Small);
    chip.SetSelected(std::ranges::count(role.can.tools, tool));
    UI::QueltTick::Add(chip);
    // The chip is held by reference, which works because the handler belongs to that same chip.
    chip.clicked.Listen(Action<>(this, [this, &chip, tool] {
      RoleDef* now = Role();
      if (!now) return;
      // The count of erased entries tells whether the tool was there: 0 means that it wasn't, so
      // it is added. The chip is then switched by hand, since nothing is redrawn.
      const bool had = std::erase(now->can.tools, tool);
      if (!had) now->can.tools.emplace_back(tool);
      chip.SetSelected(!had);
      Changed();
    }));
  }
  BuildRows(page, Tab::Can, "players.can.laterRows");
  Factory::Divider(page);
  Box& rest = Section(page, 14);
  const FormRows rows(rest, Labels);
  rows.Word("players.can.scores", Scores, role.can.seesScores,
            {this, Sets(*this, [](RoleDef& to, const std::string& scores) { to.can.seesScores = scores; })});
  Switch(*this, rest, "players.can.pickUp", role.can.pickUp, [](RoleDef& to, bool on) { to.can.pickUp = on; });
  Switch(*this, rest, "players.can.talk", role.can.talk, [](RoleDef& to, bool on) { to.can.talk = on; });
  // A host is shown as not counted and can't switch it here, which matches what BuildLook sets
  // when a role becomes the host.
  CreatorUI::SwitchRow(rest, "players.can.counted", "players.can.counted.hint", role.can.counted && !role.host,
                       {this, Sets(*this, [](RoleDef& to, bool on) { to.can.counted = on; })})
      .SetInteractable(!role.host);
  const bool team = role.does.voice == RoleDoes::VoiceTeam;
  // Without teams, a team voice makes no sense to offer. Where it is already set, the row stays so
  // that it can be set back. As this leaves the function, rows that don't depend on teams have to
  // go above it.
  if (!draft_->HasTeams() && !team) return;
  rows.Word("players.does.voice", {RoleDoes::VoiceNormal, RoleDoes::VoiceTeam}, role.does.voice,
            {this, Sets(*this, [](RoleDef& to, const std::string& voice) { to.does.voice = voice; })});
}

// ---- what they get

void Panel::BuildDoes(Node& page) {
  CreatorUI::Overline(page, "players.does.title");
  BuildRows(page, Tab::Does, "players.does.laterRows");
  BuildBriefing(Section(page));
}

void Panel::BuildBriefing(Node& page) {
  // Used only while building; the handlers find the briefing again through the role they are
  // given.
  const RoleBriefing& briefing = Role()->does.briefing;
  CreatorUI::Label(page, "players.does.briefing", TextRole::BodyStrong);
  CreatorUI::Hint(page, "players.does.briefing.hint");
  static constexpr std::array<std::string_view, 3> Kinds{RoleBriefing::None, RoleBriefing::Card, RoleBriefing::Sheet};
  // The keys stand in the order of Kinds, as the index chosen is looked up there. The sheet can be
  // left out only because it is last: the others keep their places.
  CreatorUI::Keys keys{"players.does.briefing.none", "players.does.briefing.card"};
  // Offered if something can open a sheet, and also if the role already has one, so that its
  // present choice can always be shown.
  if (*QueltBriefingCard::OpenSheet || briefing.kind == RoleBriefing::Sheet)
    keys.push_back("players.does.briefing.sheet");
  CreatorUI::Choice(page, "Briefing", keys, CreatorLists::PlaceIn(Kinds, briefing.kind),
                    {this, Sets(
                               *this,
                               [](RoleDef& to, int index) {
                                 RoleBriefing& now = to.does.briefing;
                                 now.kind = Kinds[static_cast<size_t>(index)];
                                 // Fills in a first title and text only when a card is chosen and
                                 // both are blank. If either has words, nothing is overwritten, so
                                 // going from card to none and back loses nothing.
                                 if (now.kind != RoleBriefing::Card || !Text::IsBlank(now.title.Get()) ||
                                     !Text::IsBlank(now.text.Get()))
                                   return;
                                 // Each language gets its own title with the role's name in that
                                 // language, or with the id if the role has no name at all.
                                 for (const auto& [code, language] : QueltLoc::Available) {
                                   const std::string name = to.name.IsEmpty() ? to.id : to.name.Get(code);
                                   now.title.Set(code,
                                                 QueltLoc::GetIn(code, "players.does.briefing.defaultTitle", {name}));
                                 }
                                 // The role's description serves as the text if there is one, and
                                 // the ready-made words do otherwise. It is a copy: later changes
                                 // to the description don't reach the card.
                                 if (Text::IsBlank(to.desc.Get()))
                                   now.text = UI::InEveryLanguage("players.does.briefing.defaultText");
                                 else
                                   now.text = to.desc;
                               },
                               true)});
  // The fields below belong to a card only. That is why the choice above asks for a redraw: they
  // come and go with it.
  if (briefing.kind != RoleBriefing::Card) return;
  FieldName(page, "players.does.briefing.title");
  CreatorUI::Field(page, "players.does.briefing.titlePlaceholder", briefing.title.Get(),
                   {this, Sets(*this, [](RoleDef& to, const std::string& typed) {
                      UI::WriteForAll(to.does.briefing.title, QueltLoc::Language(), typed);
                    })});
  FieldName(page, "players.does.briefing.text");
  CreatorUI::Area(page, "players.does.briefing.textPlaceholder", briefing.text.Get(),
                  {this, Sets(*this,
                              [](RoleDef& to, const std::string& typed) {
                                UI::WriteForAll(to.does.briefing.text, QueltLoc::Language(), typed);
                              })},
                  120);
  CreatorUI::Button(CreatorUI::Row(page, "Preview", 10, 36), "players.does.briefing.preview", ButtonVariant::Secondary,
                    "visibility",
                    {this,
                     [this] {
                       // Flush goes before the role is read, so that whatever it still writes is
                       // in the preview as well.
                       Flush();
                       if (Role()) QueltBriefingCard::ShowPreview(*Role());
                     }},
                    ControlSize::Small);
}

// Takes the id as a copy, because role_ can change while the question is open.
Task<> Panel::DeleteRole(std::string id) {
  const RoleDef* role = draft_->Role(id);
  if (!role) co_return;
  const std::string title = QueltLoc::Get("players.role.deleteTitle"),
                    message = QueltLoc::Get("players.role.deleteBody", {role->Name()});
  if (!co_await UI::MeansToDelete(title, message)) co_return;
  // Deletes by id and not through the pointer from above, as the list may have changed while the
  // question was open. If the role is gone by then, nothing is removed.
  std::erase_if(draft_->roles, [&](const RoleDef& one) { return one.id == id; });
  // A preset that named this role loses just the role; the rest of it stays.
  for (RolePreset& preset : draft_->assign.preset) {
    if (preset.role == id) preset.role.reset();
  }
  // Emptied before the redraw, so that the overview is drawn. BuildRole would reach for a role
  // that no longer exists.
  role_.clear();
  Changed(true);
}

}  // namespace Quelt::Creator
