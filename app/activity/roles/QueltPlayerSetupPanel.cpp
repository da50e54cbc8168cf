/*
 * Builds the window in which a room's roles and teams are set up. Fill draws one of two pages: the
 * page of the role that role_ names, or else the overview with its cards, the further settings and
 * the opening screen. The controls write into the shared draft_ and then call Changed, with true
 * where rows or cards come, go or get another text. Handlers keep ids and not pointers, since
 * adding or deleting moves the entries of the draft's lists. A team is edited in a window of its
 * own over this one.
 */
#include "app/activity/roles/QueltPlayerSetupPanel.h"

#include "app/activity/paths/QueltPoint.h"
#include "app/activity/roles/AssignEditor.h"
#include "app/activity/roles/CopyPlayers.h"
#include "app/activity/roles/QueltAccessories.h"
#include "app/activity/roles/QueltOutfitPreview.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/KeepsName.h"
#include "app/making/panels/ListMakers.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/TypeOver.h"
#include "app/making/saving/SavedLine.h"
#include "app/making/sharing/QueltShareSheet.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using People = QueltPlayers;

namespace {

// The widths follow from the role cards, which are 362 wide with gaps of 14. Three take 1114 and
// fit into FewRoles; four take 1490 and need PanelWidth.
constexpr float PanelWidth = 1560, PanelHeight = 900, Least = 520;
constexpr float FewRoles = 1220;  // three cards beside each other, or the page of one role
// The 0 stands for a bag without a limit and is shown in words.
constexpr std::array<int, 6> BagSizes{6, 9, 12, 18, 24, 0};
constexpr std::array<int, 5> OpeningSeconds{2, 3, 4, 5, 8};
// Capitals are needed here, because the saved colour is put into capitals before it is looked up.
// The place in this list is also the end of the text key, so another colour needs another text.
constexpr std::array<std::string_view, 3> OpeningColours{"#000000", "#FFFFFF", "#0B1220"};

// An empty `addKey` leaves the button out. Otherwise its tip is found under the same key with
// ".tip" behind it.
void Head(Node& body, std::string_view key, std::string_view addKey, const Action<>& add) {
  Box& head = CreatorUI::Row(body, "Head", 10, 38);
  CreatorUI::Overline(head, key);
  CreatorUI::Spring(head);
  if (!addKey.empty())
    CreatorUI::Button(head, addKey, ButtonVariant::Secondary, "add", add, ControlSize::Small,
                      std::string(addKey) + ".tip");
}

void SayNone(Node& card, std::string_view icon, std::string_view title, std::string_view line) {
  Box& row = CreatorUI::Row(card, "None", 16);
  LitStage::Sign(row, icon, 52);
  Box& words = CreatorUI::Column(row, "Words", 4);
  Factory::FillWidth(words);
  CreatorUI::Label(words, title, TextRole::BodyStrong);
  CreatorUI::Hint(words, line);
}

void Pressed(Box& card, const char* tip, const Action<>& press) {
  auto& button = card.node().Add<Button>();
  button.clicked.Listen(press);
  UI::QueltTooltipTarget::Explain(&button, tip);
}

// What a role card says about its role, in a fixed order and at most three lines. A host with
// accessories, arrival points and a briefing would have four, so the host line falls away; the
// pill on the card still says it. Accessories that are not known by their id are passed over.
std::vector<std::string> Summary(const RoleDef& role) {
  std::vector<std::string> lines, names;
  for (const std::string& id : role.outfit.accessories) {
    if (const auto* accessory = QueltAccessories::Get(id)) names.push_back(QueltLoc::Get(accessory->nameKey));
  }
  if (!names.empty()) lines.push_back(Text::Join(names, " + "));
  // A point counts once if it is a spawn and names this role, however often the role stands in its
  // list.
  const auto arrivals = static_cast<int>(std::ranges::count_if(QueltPoints::All(), [&](const QueltPoint* point) {
    return point->block().spawn && std::ranges::count(point->block().roles, role.id);
  }));
  if (arrivals) lines.push_back(QueltLoc::Plural("players.setup.sum.spawns", arrivals, {arrivals}));
  if (role.does.briefing.kind != RoleBriefing::None) lines.push_back(QueltLoc::Get("players.setup.sum.briefing"));
  if (role.host)
    lines.push_back(QueltLoc::Get("players.setup.sum.host"));
  else if (!role.can.counted)
    lines.push_back(QueltLoc::Get("players.setup.sum.notCounted"));
  // The minimum keeps this from growing the list: one line stays one line and gets no empty ones
  // behind it.
  lines.resize(std::min<size_t>(lines.size(), 3));
  return lines;
}

// A limit of zero or less is no limit. Of the two limits each can stand alone, so there are four
// wordings.
std::string Places(const RoleLimit& limit) {
  if (limit.room > 0 && limit.perTeam > 0)
    return QueltLoc::Get("players.setup.limit.both", {limit.perTeam, limit.room});
  if (limit.room > 0) return QueltLoc::Get("players.setup.limit.room", {limit.room});
  if (limit.perTeam > 0) return QueltLoc::Get("players.setup.limit.perTeam", {limit.perTeam});
  return QueltLoc::Get("players.setup.limit.none");
}

// Brings typed text into the range from 0 to 999, where 0 means no limit. "1500" gives 999, "-3"
// gives 0, and so does text that is no number.
int PlacesIn(const std::string& typed) {
  return static_cast<int>(std::clamp<int64_t>(Numbers::ParseLong(Text::Trim(typed)).value_or(0), 0, 999));
}

// No limit is shown as an empty field, so that the placeholder can say it in words.
std::string PlacesShown(int places) { return places > 0 ? std::to_string(places) : std::string(); }

}  // namespace

// A field for a number of places, where `changed` gets the number after it was brought into range.
// The same two helpers read and show it here and when typing ends, so the field and the draft
// agree: after "1500" both have 999.
void PlacesField(Node& parent, std::string_view noneKey, int places, const Action<int>& changed) {
  const float width = UI::QueltPhoneSize::IsPhone() ? 150 : 120;
  const Action<const std::string&> committed([changed](const std::string& typed) { changed(PlacesIn(typed)); });
  TextField& field = CreatorUI::Field(parent, noneKey, PlacesShown(places), committed, width, true);
  // It shows what counts, also where more was typed than there may be.
  field.ended.Listen(Action<const std::string&>(
      &field, [&field](const std::string& typed) { field.SetQuietly(PlacesShown(PlacesIn(typed))); }));
}

// ---- the window

void QueltPlayerSetupPanel::Boot() {
  AddTool(RoomTool::Group::People, 1, "groups", "players.setup.title",
          [] { return static_cast<int>(People::Setup().roles.size()); });
  ListMakers::Add(Tool, {"roles", "teams"});
}

void QueltPlayerSetupPanel::Open() {
  QueltPlayerSetupPanel& panel = Begin();
  // With no role chosen the window opens on the overview.
  panel.role_.clear();
  panel.Show("QueltPlayerSetup", "players.setup.title", PanelWidth, PanelHeight);
}

// The team editor and the two other windows can lie over this one, so they go with it. The preview
// is destroyed by its node.
void QueltPlayerSetupPanel::Closed() {
  team_ = nullptr;  // what lies over it
  AssignEditor::Close();
  CopyPlayers::Close();
  if (preview_) Destroy(preview_->node());
}

// Looks the role up anew at each call, because a kept pointer would not outlast a change to the
// list. It is null where no role has this id, and Fill then shows the overview. The cast is
// allowed, as the draft itself is not const.
RoleDef* QueltPlayerSetupPanel::Role() { return const_cast<RoleDef*>(draft_->Role(role_)); }

// Builds the whole page again from the draft, both for another page and after a change on the same
// one.
void QueltPlayerSetupPanel::Fill() {
  Node &body = *modal_->body, &footer = *modal_->footer;
  auto* list = body.Above<ScrollView>();
  // filled_ holds the role of the page built last. When the same page is built again, the list
  // stays where it was scrolled to.
  if (std::exchange(filled_, role_) != role_ && list) list->SetPosition({0, 1});  // another page begins at its top
  // The member is emptied before BuildRole can set a new preview. The old one is read once more
  // below, where the new one takes over its angle, so that the avatar does not jump back with each
  // change.
  const Ref<QueltOutfitPreview> before = std::exchange(preview_, nullptr);
  if (before) Destroy(before->node());
  if (heading_) DestroyNow(*heading_);
  modal_->title->node().SetActive(!Role());
  modal_->NeedsWidth(Role() || draft_->roles.size() <= 3 ? FewRoles : PanelWidth);
  if (Role()) {
    modal_->card->SetSize(1, PanelHeight);  // at once: a page that is built while the window grows stays cut
    BuildRole(body, footer);
    if (before) preview_->TurnAs(*before);
    modal_->Hug(PanelHeight, PanelHeight);
    return;
  }
  WayBack::ToPage(*modal_);
  const SceneMaker* maker = SceneMaker::Instance.Get();
  // The scene or its title may be missing; the heading then gets an empty name.
  modal_->title->SetText(
      QueltLoc::Get("players.setup.titleScene", {maker && maker->myTP ? maker->myTP->Titre.value_or("") : ""}));
  modal_->Kicker("");
  BuildOverview(body);
  SavedLine::Add(footer, {}, {}, "players.setup.savedNote");
  CreatorUI::Button(footer, "players.setup.copy", ButtonVariant::Secondary, "content_copy",
                    {this, [this] { CopyPlayers::Open(*this); }}, ControlSize::Medium, "players.setup.copy.tip");
  CreatorUI::Button(footer, "players.setup.howTheyGet", ButtonVariant::Secondary, "how_to_reg",
                    {this, [this] { AssignEditor::Open(*this); }}, ControlSize::Medium, "players.setup.howTheyGet.tip");
  // Without roles the primary button is the one in BuildNoRoles that adds a role, so this one is
  // secondary until there is a role.
  CreatorUI::Button(footer, "common.done", draft_->HasRoles() ? ButtonVariant::Primary : ButtonVariant::Secondary,
                    "check", Action<>(&QueltPlayerSetupPanel::Close));
  modal_->Hug(Least, PanelHeight);
  AssignEditor::Renew();
}

// ---- the overview

void QueltPlayerSetupPanel::BuildOverview(Node& body) {
  const PlayersSetup& setup = *draft_;
  // The heading has no add button while there are no roles, because BuildNoRoles brings its own.
  Head(body, "players.setup.roles", setup.HasRoles() ? "players.setup.addRole" : "",
       {this, &QueltPlayerSetupPanel::AddRole});
  if (setup.HasRoles()) {
    Box& grid = CreatorUI::Grid(body, "Roles", {362, 0}, 14);
    for (const RoleDef& role : setup.roles) RoleCard(grid, role);
  } else {
    BuildNoRoles(body);
  }
  Head(body, "players.setup.teams", "players.setup.addTeam", {this, &QueltPlayerSetupPanel::AddTeam});
  if (setup.HasTeams()) {
    Box& grid = CreatorUI::Grid(body, "Teams", {488, 0}, 14);
    for (const TeamDef& team : setup.teams) TeamCard(grid, team);
    // The note is the last cell of the grid, after the teams. Without teams the same text stands
    // in the card below.
    Box& note = CreatorUI::Card(grid, "Note", ColorRole::Surface);
    note.node().Child("Edge")->SetActive(false);  // it would look like an empty field
    note.node().Get<ColumnLayout>()->SetAlign(Align::MiddleLeft);
    CreatorUI::Hint(note, "players.setup.teamsNote");
  } else {
    Box& card = CreatorUI::Card(body, "NoTeams");
    SayNone(card, "groups", "players.setup.noTeams", "players.setup.teamsNote");
  }
  BuildMore(CreatorUI::Foldout(body, "players.setup", "players.setup.more", 12));
}

void QueltPlayerSetupPanel::BuildNoRoles(Node& body) {
  Box& card = CreatorUI::Card(body, "NoRoles", ColorRole::SurfaceSunken, 14, 14, 16);
  SayNone(card, "badge", "players.setup.noRoles", "players.setup.noRoles.hint");
  Box& row = CreatorUI::Row(card, "Begin", 10, 42);
  CreatorUI::Button(row, "players.setup.addRole", ButtonVariant::Primary, "add",
                    {this, &QueltPlayerSetupPanel::AddRole});
  // Examples are offered only where there are neither roles nor teams. With a team in the draft
  // the row ends after the add button.
  if (draft_->HasTeams()) return;
  CreatorUI::Label(row, "players.setup.orExample", TextRole::BodySmall, ColorRole::TextSecondary);
  const struct {
    const char *key, *icon, *kind;
  } examples[]{{"players.example.teacherStudents", "school", "teacher"},
               {"players.example.guideVisitors", "explore", "guide"},
               {"players.example.twoTeams", "groups", "teams"}};
  // `kind` points to a string literal, so the handler can still use it when this local list is
  // gone.
  for (const auto& [key, icon, kind] : examples)
    CreatorUI::Button(row, key, ButtonVariant::Secondary, icon, {this, [this, kind = kind] { Example(kind); }},
                      ControlSize::Medium, std::string(key) + ".tip");
}

void QueltPlayerSetupPanel::RoleCard(Node& grid, const RoleDef& role) {
  Box& card = CreatorUI::Card(grid, "Role_" + role.id);
  Box& head = CreatorUI::Row(card, "Head", 10, 34);
  CreatorUI::Dot(head, role.Colour(), 34, false);
  ::Label& name = CreatorUI::Words(head, role.Name(), TextRole::Subheading);
  // The name takes the width that is left and may shrink to nothing. A long one therefore ends in
  // an ellipsis and leaves room for the pill and the edit sign.
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, -1, 1).SetMinWidth(0);
  if (role.host) {
    const Color good = CreatorUI::C(ColorRole::Success);
    CreatorUI::Pill(head, QueltLoc::Get("players.setup.hostPill"), CreatorUI::Alpha(good, 0.16f), good);
  }
  CreatorUI::Icon(head, "edit", 18, ColorRole::TextMuted);
  const bool described = !role.desc.IsEmpty();
  ::Label& about = CreatorUI::Words(card, described ? role.desc.Get() : QueltLoc::Get("players.setup.noDesc"),
                                    TextRole::BodySmall, described ? ColorRole::TextSecondary : ColorRole::TextMuted);
  about.SetWrap(true).SetMaxLines(2).SetOverflow(Overflow::Ellipsis);
  for (const std::string& line : Summary(role))
    CreatorUI::Words(card, line, TextRole::Caption, ColorRole::TextMuted)
        .SetWrap(false)
        .SetOverflow(Overflow::Ellipsis);
  CreatorUI::Words(card, Places(role.limit), TextRole::Caption, ColorRole::TextMuted);
  // The id is copied into the handler, since `role` refers into a list that can move before the
  // card is pressed.
  Pressed(card, "players.setup.roleCard.tip", {this, [this, id = role.id] { OpenRole(id); }});
}

void QueltPlayerSetupPanel::TeamCard(Node& grid, const TeamDef& team) {
  Box& card = CreatorUI::Card(grid, "Team_" + team.id);
  Box& row = CreatorUI::Row(card, "Line", 12);
  CreatorUI::Dot(row, team.Colour(), 28);
  Box& words = CreatorUI::Column(row, "Words", 1);
  Factory::Size(words, -1, -1, 1).SetMinWidth(0);
  CreatorUI::Words(words, team.Name(), TextRole::BodyStrong).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  CreatorUI::Words(
      words,
      team.max > 0 ? QueltLoc::Get("players.setup.teamMax", {team.max}) : QueltLoc::Get("players.setup.teamNoMax"),
      TextRole::Caption, ColorRole::TextMuted);
  Pressed(card, "players.setup.teamCard.tip", {this, [this, id = team.id] { EditTeam(id); }});
}

void QueltPlayerSetupPanel::BuildMore(Node& body) {
  PlayersSetup& setup = *draft_;
  const auto say = [](int size) {
    return size ? QueltLoc::Get("players.setup.bag.slots", {size}) : QueltLoc::Get("players.setup.bag.unlimited");
  };
  Box& bag = CreatorUI::LabelledRow(body, "players.setup.bag", 220, "players.setup.bag.tip");
  // This list hands back the size itself, where the dropdowns of the opening screen hand back a
  // place in their list.
  CreatorLists::Values(bag, BagSizes, setup.bagSlots, say,
                       {this,
                        [this](int size) {
                          draft_->bagSlots = size;
                          Changed();
                        }},
                       240);
  // One switch row for one setting. The key gives the label and, with ".hint", the line below it;
  // `set` writes the new state into the draft as it is at that moment.
  const auto flag = [&](std::string key, bool on, auto set) {
    CreatorUI::SwitchRow(body, key, key + ".hint", on, {this, [this, set](bool now) {
                                                          set(*draft_, now);
                                                          Changed();
                                                        }});
  };
  flag("players.setup.bagEmpty", setup.bagEmpty, [](PlayersSetup& to, bool on) { to.bagEmpty = on; });
  flag("players.setup.ownTag", setup.ownTag, [](PlayersSetup& to, bool on) { to.ownTag = on; });
  // The setting is a choice by name, shown as a switch: everything but NoticesAll counts as on,
  // and switching on stores NoticesImportant.
  flag("players.setup.notices", setup.notices != PlayersSetup::NoticesAll,
       [](PlayersSetup& to, bool on) { to.notices = on ? PlayersSetup::NoticesImportant : PlayersSetup::NoticesAll; });
  // Here too on means everything but the prompt, and switching on stores HeadsetItemsHand.
  flag("players.setup.headsetItems", setup.headsetItems != PlayersSetup::HeadsetItemsPrompt,
       [](PlayersSetup& to, bool on) {
         to.headsetItems = on ? PlayersSetup::HeadsetItemsHand : PlayersSetup::HeadsetItemsPrompt;
       });
  BuildOpening(body);
  CreatorLinks::Row(body, "", "players.setup.permissionsNote", Action<>(&Share::QueltShareSheet::OpenHere), "share");
}

// The rows below the switch are there only while the opening screen is on, so the switch calls
// Changed with true. Switching off writes nothing else: picture, colour and seconds stay in the
// draft and are there again when it is switched on.
void QueltPlayerSetupPanel::BuildOpening(Node& body) {
  const OpeningScreenDef& opening = draft_->opening;
  CreatorUI::SwitchRow(body, "players.setup.opening", "players.setup.opening.hint", opening.on,
                       {this,
                        [this](bool on) {
                          draft_->opening.on = on;
                          Changed(true);
                        }},
                       "players.setup.opening.tip");
  if (!opening.on) return;
  Box& picture =
      CreatorUI::LabelledRow(body, "players.setup.opening.picture", 220, "players.setup.opening.picture.tip");
  QueltButton& pick = CreatorUI::Button(picture, "", ButtonVariant::Secondary, "image",
                                        {this, [this] {
                                           CreatorMediaPicker::Pick(
                                               "IMG", {this, [this](const std::string& link, const std::string& name) {
                                                         // An empty link leaves the present picture as it is.
                                                         if (link.empty()) return;
                                                         draft_->opening.picture = link;
                                                         draft_->opening.pictureName = name;
                                                         Changed(true);
                                                       }});
                                         }});
  // The link decides whether there is a picture, and the name only what the button says. A picture
  // with a link but no name is shown as "chosen".
  const bool chosen = !opening.picture.value_or("").empty();
  pick.label->SetText(!opening.pictureName.value_or("").empty()
                          ? *opening.pictureName
                          : QueltLoc::Get(chosen ? "players.setup.opening.chosen" : "players.setup.opening.noPicture"));
  if (chosen)
    CreatorUI::IconButton(picture, "Remove", "close", "players.setup.opening.removePicture.tip",
                          {this, [this] {
                             // Both must go together, as the button would otherwise still show the
                             // name of the removed picture.
                             draft_->opening.picture = draft_->opening.pictureName = std::nullopt;
                             Changed(true);
                           }});
  std::vector<std::string> colours, seconds;
  for (size_t i = 0; i < OpeningColours.size(); ++i)
    colours.push_back(QueltLoc::Get("players.setup.opening.colour." + std::to_string(i)));
  for (const int count : OpeningSeconds) seconds.push_back(QueltLoc::Get("players.setup.opening.secondsN", {count}));
  // The labels stand in the order of OpeningColours, so the chosen index can be used in that list
  // directly. A saved "#ffffff" is looked up as "#FFFFFF".
  CreatorUI::Dropdown(CreatorUI::LabelledRow(body, "players.setup.opening.colour", 220), colours,
                      CreatorLists::PlaceIn(OpeningColours, std::string_view(Text::Upper(opening.colour))),
                      {this,
                       [this](int index) {
                         draft_->opening.colour = OpeningColours[static_cast<size_t>(index)];
                         Changed();
                       }},
                      240);
  // Saved seconds may be a fraction and are rounded for the lookup: 2.9 is shown as 3. The draft
  // keeps 2.9 until something is chosen here.
  CreatorUI::Dropdown(CreatorUI::LabelledRow(body, "players.setup.opening.seconds", 220), seconds,
                      CreatorLists::PlaceIn(OpeningSeconds, Numbers::RoundToInt(opening.seconds), 1),
                      {this,
                       [this](int index) {
                         draft_->opening.seconds = static_cast<float>(OpeningSeconds[static_cast<size_t>(index)]);
                         Changed();
                       }},
                      240);
}

// ---- roles and teams come and go

void QueltPlayerSetupPanel::OpenRole(const std::string& id) {
  role_ = id;
  tab_ = Tab::Look;
  redraw_ = true;
}

// Adds a role with a free name and goes to its page. Its colour follows from the number of roles
// and begins again at the end of the palette. It is not sure to be unused: with the first of three
// roles deleted, the count is 2, and the new role gets the colour that the third one got.
void QueltPlayerSetupPanel::AddRole() {
  const size_t count = draft_->roles.size();
  RoleDef role;
  const std::string name = NewName("players.setup.newRole", draft_->roles, &RoleDef::Name);
  role.id = PlayersSetup::NewId(name);
  role.name = LocText(name);
  role.color = CreatorUI::Palette[count % CreatorUI::Palette.size()];
  // The id is handed on before the role is moved into the list, because the move may leave it
  // empty. The role has to be in the list before Changed, so that Fill finds it.
  OpenRole(role.id);
  new_ = role.id;
  draft_->roles.push_back(std::move(role));
  Changed(true);
}

void QueltPlayerSetupPanel::AddTeam() {
  const size_t count = draft_->teams.size();
  TeamDef team;
  const std::string name = NewName("players.setup.newTeam", draft_->teams, &TeamDef::Name);
  team.id = PlayersSetup::NewId(name);
  team.name = LocText(name);
  // Teams begin one colour further on than roles: the first role gets the palette's entry 0, the
  // first team entry 1.
  team.color = CreatorUI::Palette[(count + 1) % CreatorUI::Palette.size()];
  // A copy, because `team` is moved from in the next line and the id is needed twice after it.
  const std::string id = team.id;
  draft_->teams.push_back(std::move(team));
  Changed(true);
  new_ = id;
  EditTeam(id);
}

// Opens the editor over the overview, and does nothing where the team is no longer there. `team`
// serves only to fill the fields; whatever runs later goes by the id.
void QueltPlayerSetupPanel::EditTeam(const std::string& id) {
  const TeamDef* team = draft_->Team(id);
  if (!team) return;
  // Each edit finds the team again. If it has been deleted meanwhile, nothing is written and
  // Changed is not called.
  const auto change = [this, id](auto set) {
    if (auto* now = const_cast<TeamDef*>(draft_->Team(id))) {
      set(*now);
      Changed();
    }
  };
  // Edits call Changed without true, so the cards behind the editor are asked to be drawn again
  // here, with the new name, colour and limit.
  const Action<> done(this, [this] {
    team_ = nullptr;
    redraw_ = true;
  });
  team_ = CreatorUI::MakeModal("QueltTeamEditor", "players.team.title", 600);
  team_->Closing.Listen(done);
  Node& body = *team_->body;
  // Blank text is not written, so a team keeps its last name while the field is empty. KeepsName
  // gets a way to ask for that name, which is an empty text once the team is gone.
  TextField& name = CreatorUI::Field(
      CreatorUI::LabelledRow(body, "players.team.name", 130), "players.team.namePlaceholder", team->Name(),
      {this, [change](const std::string& typed) {
         if (!Text::IsBlank(typed))
           change([&](TeamDef& to) { UI::WriteForAll(to.name, QueltLoc::Language(), Text::Trim(typed)); });
       }});
  KeepsName(name, [this, id] {
    const TeamDef* kept = draft_->Team(id);
    return kept ? kept->Name() : std::string();
  });
  CreatorUI::Swatches(CreatorUI::LabelledRow(body, "players.team.colour", 130),
                      {CreatorUI::Palette.begin(), CreatorUI::Palette.end()}, team->color,
                      {this, [change](const std::string& colour) { change([&](TeamDef& to) { to.color = colour; }); }});
  PlacesField(CreatorUI::LabelledRow(body, "players.team.max", 130, "players.team.max.tip"), "players.team.maxNone",
              team->max, {this, [change](int places) { change([&](TeamDef& to) { to.max = places; }); }});
  CreatorUI::DeleteButton(*team_->footer, "players.team.delete", {this, [this, id] { DeleteTeam(id).Forget(); }});
  SavedLine::Add(*team_->footer, {.kind = PlayersSetup::Block, .entry = id}, done);
  CreatorUI::Button(*team_->footer, "common.done", ButtonVariant::Primary, "check", done);
  team_->Show(true);
  // new_ is emptied whichever team this is, so only the first opening after AddTeam hands the name
  // to TypeOver.
  if (std::exchange(new_, "") == id) TypeOver(name);
}

// The id is taken by value, because the task goes on after the caller has returned and a reference
// could then point to nothing.
Task<> QueltPlayerSetupPanel::DeleteTeam(std::string id) {
  const TeamDef* team = draft_->Team(id);
  if (!team) co_return;
  // The texts are made before the wait. The answer may take long, and `team` must not be used
  // after it, as the list may have changed.
  const std::string title = QueltLoc::Get("players.team.deleteTitle"),
                    message = QueltLoc::Get("players.team.deleteBody", {team->Name()});
  if (!co_await UI::MeansToDelete(title, message)) co_return;
  std::erase_if(draft_->teams, [&](const TeamDef& one) { return one.id == id; });
  // A preset that names the team stays and only loses the team, so no preset points to an id that
  // is gone.
  for (RolePreset& preset : draft_->assign.preset) {
    if (preset.team == id) preset.team.reset();
  }
  team_ = nullptr;
  Changed(true);
}

}  // namespace Quelt::Creator
