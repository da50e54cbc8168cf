/*
 * Lets an activity's maker set how people come by their roles and teams, and list people known in
 * advance. Open makes the one editor and its window. From then on Fill builds the body out of the
 * panel's setup, and each control writes back into that setup and calls Changed on the panel.
 * Where a change alters what else is shown, Refill builds the body anew one frame later. Typed
 * addresses and imported files meet in Resolve, which asks the server who they are, and Merge then
 * puts the people found into the presets.
 */
#include "app/activity/roles/AssignEditor.h"

#include <set>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/TPSaver.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/HintApart.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/EntryField.h"
#include "app/making/saving/SavedLine.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

// Holds at most one editor. Open empties it through Close before making another.
PerRun<Own<AssignEditor>> open;

constexpr size_t AtOnce = 200;  // addresses in one request
// The order here is the order in the dropdowns: a picked index is looked up in the same array. The
// values are also the ends of text keys, so a new one needs its own text.
constexpr std::array<std::string_view, 3> Methods{AssignRules::Choose, AssignRules::Host, AssignRules::Auto},
    Modes{AssignRules::Balanced, AssignRules::Random, AssignRules::InOrder};
constexpr std::array<std::string_view, 2> Moments{AssignRules::OnArrival, AssignRules::OnStart},
    Changes{AssignRules::ChangeByHost, AssignRules::ChangeFromMenu},
    Hosts{AssignRules::HostsAsHost, AssignRules::HostsLikeEveryone};
// Seconds. 0 stands for no time limit and is shown with a text of its own.
constexpr std::array TimeOuts{15, 30, 60, 0};

// Somebody known in advance is found by what the file calls their role or team: its id or its name.
template <class List>
std::optional<std::string> Named(const List& list, const std::string& text) {
  // The first match in list order wins. Ids must match exactly, names in any case. An empty text
  // matches nothing, so an empty cell in a file names no role and no team.
  for (const auto& one : list) {
    if (!text.empty() && (one.id == text || Text::EqualIgnoringCase(one.Name(), text))) return one.id;
  }
  return std::nullopt;
}

}  // namespace

// The slot is emptied before the window is let go, so a second Close on the way, as from the
// Closing listener, finds no editor there.
void AssignEditor::Close() { CreatorModal::LetGo(std::exchange(*open, nullptr), &AssignEditor::modal_); }

void AssignEditor::Renew() {
  if (*open) (*open)->Refill();
}

void AssignEditor::Open(QueltPlayerSetupPanel& panel) {
  Close();
  open = Make<AssignEditor>();
  AssignEditor& editor = **open;
  editor.panel_ = panel;
  editor.modal_ = CreatorUI::MakeModal("QueltAssign", "players.assign.title", 1160);
  // Serves both the button and the window's own closing. It captures the panel alone, because
  // Close gives up the editor before Flush and Redraw run.
  const Action<> done(&panel, [&panel] {
    Close();
    panel.Flush();
    panel.Redraw();
  });
  editor.modal_->Closing.Listen(done);
  SavedLine::Add(*editor.modal_->footer, {});
  CreatorUI::Button(*editor.modal_->footer, "common.done", ButtonVariant::Primary, "check", done);
  CreatorUI::Refill(*editor.modal_->body, {&editor, &AssignEditor::Fill});
  editor.modal_->Show(true);
}

void AssignEditor::Refill() { FillLater().Forget(); }

Task<> AssignEditor::FillLater() {
  co_await NextFrame();
  // The window or the panel may have gone during the frame that was waited for.
  if (panel_ && modal_ && modal_->body) CreatorUI::Refill(*modal_->body, {this, &AssignEditor::Fill});
}

// A method counts only for a list that has entries: with no teams, what is stored for teams is
// passed over. Both lists are asked, so with roles by Choose and teams by Auto this is true for
// both, and two cards are marked as used.
bool AssignEditor::Uses(std::string_view method) const {
  const PlayersSetup& setup = panel_->Setup();
  return (setup.HasRoles() && setup.assign.roles == method) || (setup.HasTeams() && setup.assign.teams == method);
}

void AssignEditor::Fill() {
  const PlayersSetup& setup = panel_->Setup();
  Node& body = *modal_->body;
  // With neither roles nor teams there is nothing to assign, so the body is just a link to adding
  // a role.
  if (!setup.HasRoles() && !setup.HasTeams()) {
    return (void)CreatorLinks::Row(body, "players.assign.nothingYet", "players.setup.addRole",
                                   {panel_.Get(),
                                    [panel = panel_] {
                                      // Close gives up the editor and its panel_ with it, so the
                                      // action holds a panel reference of its own.
                                      Close();
                                      panel->AddRole();
                                    }},
                                   "add");
  }
  CreatorUI::Hint(body, "players.assign.intro");
  Box& modes = CreatorUI::Grid(body, "Modes", {262, 0}, 12);
  const auto mode = [&](const char* key, std::string_view method) {
    // The action runs long after Fill has returned, so it copies method and asks the panel for the
    // setup again.
    ModeCard(modes, key, Uses(method), {this, [this, method] {
                                          PlayersSetup& to = panel_->Setup();
                                          to.assign.roles = method;
                                          // One press sets both lists to the same method, which
                                          // also ends a difference made further down in
                                          // AddChoices. Teams are left alone while there are none.
                                          if (to.HasTeams()) to.assign.teams = method;
                                          panel_->Changed();
                                          Refill();
                                        }});
  };
  mode("players.assign.choose", AssignRules::Choose);
  mode("players.assign.hostAssigns", AssignRules::Host);
  mode("players.assign.auto", AssignRules::Auto);
  // Unlike the other three, this card changes no rule. It is marked when somebody is listed, and a
  // press moves the focus to the address field. That field is made later, in AddPresets, so it is
  // looked up at the press.
  ModeCard(modes, "players.assign.preset", !setup.assign.preset.empty(),
           {this, [this] {
              if (EventSystem* events = EventSystem::Current(); events && address_) events->Select(&address_->node());
            }});
  AddChoices(body);
  AddPresets(SettingsGroup(body, "Preset", "players.assign.presetTitle"));
}

void AssignEditor::ModeCard(Node& grid, const char* key, bool used, const Action<>& press) {
  // One key gives the card its name, its text and its tip: "players.assign.auto" is explained by
  // "players.assign.auto.tip".
  UI::QueltTooltipTarget::Explain(&ChoiceCard(grid, key, key, used, press), std::string(key) + ".tip");
}

void AssignEditor::AddChoices(Node& body) {
  const PlayersSetup& setup = panel_->Setup();
  const AssignRules& rules = setup.assign;
  const auto add = [](Node& parent, std::string name) {
    constexpr float Name = 28, List = 44;
    return Ref<Node>(
        CreatorUI::Grid(parent, std::move(name), {356, Name + UI::QueltFingerSize::Apart(parent, List)}, 14));
  };
  Ref<Node> grid = add(body, "Controls");
  // Adds a titled dropdown to the current grid. The setup is fetched again at each pick rather
  // than kept from here, since Resolve can replace the panel's draft in the meantime. Pass refill
  // where the pick decides which other controls are shown.
  const auto choice = [&](const char* key, std::vector<std::string> words, int shown, auto pick, bool refill) {
    Box& column = CreatorUI::Column(*grid, key, 6);
    CreatorUI::Label(column, key, TextRole::BodySmall);
    CreatorUI::Dropdown(column, words, shown, {this, [this, pick, refill](int index) {
                                                 pick(panel_->Setup().assign, static_cast<size_t>(index));
                                                 panel_->Changed();
                                                 if (refill) Refill();
                                               }});
  };
  // A dropdown for a rule kept as text. The pointer to member serves both ways: it reads the
  // present value to find the shown place, and writes the picked one. The values are copied into
  // the action because it outlives this call.
  const auto texts = [&](const char* key, const auto& values, const char* words, std::string AssignRules::* rule,
                         bool refill = false) {
    std::vector<std::string> shown;
    for (const std::string_view value : values) shown.push_back(QueltLoc::Get(words + std::string(value)));
    choice(
        key, std::move(shown), CreatorLists::PlaceIn(values, std::string_view(rules.*rule)),
        [rule, values](AssignRules& to, size_t index) { to.*rule = values[index]; }, refill);
  };
  // True as soon as roles or teams are dealt automatically. The moment and the mode of dealing are
  // shown only then.
  const bool automatic = Uses(AssignRules::Auto);
  if (automatic) texts("players.assign.when", Moments, "players.assign.when.", &AssignRules::when);
  texts("players.assign.change", Changes, "players.assign.change.", &AssignRules::change);
  if (setup.HostRole()) texts("players.assign.hosts", Hosts, "players.assign.hosts.", &AssignRules::hosts);
  // A time limit matters only where people choose for themselves.
  if (Uses(AssignRules::Choose)) {
    std::vector<std::string> waits;
    // Built in the order of TimeOuts, so the index picked below fits: the third entry, index 2,
    // writes 60, and the fourth writes 0.
    for (const int seconds : TimeOuts)
      waits.push_back(seconds ? QueltLoc::Get("players.assign.timeout.after", {seconds})
                              : QueltLoc::Get("players.assign.timeout.never"));
    choice(
        "players.assign.timeout", std::move(waits), CreatorLists::PlaceIn(TimeOuts, rules.timeout, 1),
        [](AssignRules& to, size_t index) { to.timeout = TimeOuts[index]; }, false);
    // The hint is about full roles, so it is left out while no role has a limit.
    if (std::ranges::any_of(setup.roles, [](const RoleDef& role) { return role.limit.Any(); }))
      HintApart(body, "players.assign.full");
  }
  // Mostly they only say again what the chosen card says.
  const bool differs = (setup.HasRoles() && setup.HasTeams() && rules.roles != rules.teams) ||
                       (automatic && rules.auto_ != AssignRules::Balanced);
  // The lambdas above hold grid by reference, so the columns from here on go into this second
  // grid. It stands open if roles and teams go by different methods, or if automatic dealing isn't
  // Balanced. Otherwise it is folded away.
  grid = add(differs ? body : CreatorUI::Foldout(body, "assignApart", "players.setup.more").node(), "Apart");
  // These two refill, because the method decides which cards are marked and whether the time limit
  // and the automatic choices appear.
  if (setup.HasRoles()) texts("players.assign.roles", Methods, "players.assign.method.", &AssignRules::roles, true);
  if (setup.HasTeams()) texts("players.assign.teams", Methods, "players.assign.method.", &AssignRules::teams, true);
  if (automatic) texts("players.assign.autoMode", Modes, "players.assign.auto.", &AssignRules::auto_);
}

// ---- people known in advance

void AssignEditor::AddPresets(Node& card) {
  constexpr size_t Few = 6;
  const std::vector<RolePreset>& presets = panel_->Setup().assign.preset;
  Node* rows = nullptr;
  // Up to six people stand in a plain column. From the seventh on, the rows scroll within a height
  // of 280, so a long import doesn't push the address field far down.
  if (presets.size() > Few) {
    CreatorUI::List list = CreatorUI::Scroll(card, "Rows");
    Factory::Size(list.view.node(), -1, 280);
    rows = &list.content.node();
  } else {
    rows = &CreatorUI::Column(card, "Rows", 6).node();
  }
  if (presets.empty()) CreatorUI::Hint(*rows, "players.assign.presetEmpty");
  for (const RolePreset& preset : presets) AddPreset(*rows, preset);
  Box& add = CreatorUI::Row(card, "Add", 10, 42);
  // Made anew with every Fill. It has to be set before the button below, whose action is tied to
  // this field.
  address_ = CreatorUI::Field(add, "players.assign.emailPlaceholder", "", {}, 420);
  CreatorUI::Button(add, "players.assign.addPerson", ButtonVariant::Secondary, "person_add",
                    EntersWhenLeft(*address_, {this, &AssignEditor::AddPerson}), ControlSize::Medium,
                    "players.assign.addPerson.tip");
  CreatorUI::Button(add, "players.assign.importCsv", ButtonVariant::Secondary, "upload_file",
                    {this, &AssignEditor::Import}, ControlSize::Medium, "players.assign.importCsv.tip");
}

void AssignEditor::AddPreset(Node& rows, const RolePreset& preset) {
  Box& row = ListRow(rows, "Entry", 46);
  // Somebody without a name is shown by id: user "42" becomes "#42".
  const std::string label = preset.label.value_or("");
  ::Label& name = CreatorUI::Words(row, label.empty() ? "#" + preset.user : label, TextRole::BodySmall);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, 320, 22);
  // A dropdown for the role or the team of this person, left out where there are none to choose
  // from. Place 0 means any and is stored as no value. With roles a and b, ids is {"", "a", "b"}:
  // a preset for b shows place 2, and one without a role shows place 0.
  const auto choose = [&](const auto& list, const char* anyKey, std::optional<std::string> RolePreset::* which,
                          float width) {
    if (list.empty()) return;
    std::vector<std::string> words{QueltLoc::Get(anyKey)}, ids{""};
    for (const auto& one : list) {
      words.push_back(one.Name());
      ids.push_back(one.id);
    }
    CreatorUI::Dropdown(row, words, CreatorLists::PlaceIn(ids, (preset.*which).value_or("")),
                        {this,
                         [this, which, ids, user = preset.user](int index) {
                           auto& all = panel_->Setup().assign.preset;
                           const auto found = std::ranges::find(all, user, &RolePreset::user);
                           // The person may have been removed since the row was drawn.
                           if (found == all.end()) return;
                           (*found).*which = index ? std::optional(ids[static_cast<size_t>(index)]) : std::nullopt;
                           panel_->Changed();
                         }},
                        width);
  };
  choose(panel_->Setup().roles, "players.assign.presetAnyRole", &RolePreset::role, 260);
  choose(panel_->Setup().teams, "players.assign.presetAnyTeam", &RolePreset::team, 220);
  CreatorUI::Spring(row);
  CreatorUI::IconButton(row, "Remove", "close", "players.assign.presetRemove.tip",
                        {this,
                         [this, user = preset.user] {
                           std::erase_if(panel_->Setup().assign.preset, [&](auto& one) { return one.user == user; });
                           panel_->Changed();
                           Refill();
                         }},
                        ControlSize::Small);
}

void AssignEditor::AddPerson() {
  const std::string typed = address_ ? Text::Trim(address_->text()) : "";
  // Only an @ is asked for here. Whether the address belongs to anybody is found out in Resolve.
  if (typed.find('@') == std::string::npos) {
    if (address_) UI::QueltField::Refuse(*address_);
    return QueltToasts::ShowKey("players.assign.emailInvalid", ToastKind::Warning);
  }
  // Goes the same way as a file of one line. The empty role and team match nothing in Merge, so
  // somebody already listed keeps theirs.
  Resolve({{typed, "", ""}}).Forget();
}

void AssignEditor::Import() {
  UI::QueltFilePicker::PickFiles(false, {".csv", ".txt"},
                                 {this, [this](const std::vector<UI::PickedFile>& files) {
                                    const auto& bytes = files[0].bytes;
                                    std::vector<Line> lines = ParseCsv(std::string(bytes.begin(), bytes.end()));
                                    if (lines.empty())
                                      return QueltToasts::ShowKey("players.assign.csvEmpty", ToastKind::Warning);
                                    Resolve(std::move(lines)).Forget();
                                  }});
}

// Reads address, role and team from each line. Lines whose first cell has no @ are skipped, which
// also drops a heading row and empty lines.
std::vector<AssignEditor::Line> AssignEditor::ParseCsv(std::string_view text) {
  constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(ByteOrderMark)) text.remove_prefix(ByteOrderMark.size());
  // Declared out here because text goes on pointing into it after the block below.
  std::string letters;
  if (!Text::IsValid(text)) {  // a spreadsheet wrote a byte for each
    // Bytes that aren't valid UTF-8 are taken one by one as letters, by their Latin-1 number: 0xE9
    // becomes é. The three named here have another meaning in Windows-1252.
    for (const char byte : text) {
      const auto letter = static_cast<uint8_t>(byte);
      Text::Add(letters, letter == 0x8C ? U'Œ' : letter == 0x9C ? U'œ' : letter == 0x92 ? U'’' : letter);
    }
    text = letters;
  }
  std::vector<Line> lines;
  for (const std::string& line : Text::Lines(text)) {
    // Decided line by line. A semicolon wins, so commas in such a line stay part of their cells.
    std::vector<std::string> cells = Text::Split(line, line.find(';') != std::string::npos ? ";" : ",");
    // Blanks go first, otherwise quotes with a blank outside them would stay.
    for (std::string& cell : cells) cell = Text::Trim(Text::Trim(cell), "\"");
    if (cells.empty() || cells[0].find('@') == std::string::npos) continue;
    // Fills missing cells with empty ones and cuts off surplus ones, so a line with just an
    // address is enough.
    cells.resize(3);
    lines.push_back({cells[0], cells[1], cells[2]});
  }
  return lines;
}

// Asks for everybody first and merges only when all answers are in, so a failed request leaves the
// setup as it was.
Task<> AssignEditor::Resolve(std::vector<Line> lines) {
  // Noted before the first wait, to tell afterwards whether the same scene is still open.
  const int scene = TPSaver::SceneId();
  std::vector<std::string> addresses;
  std::set<std::string> asked;
  for (const Line& line : lines) {
    // Each address is asked for once, whatever its case. The lines themselves all stay: if two
    // name the same person, both are merged and the later one's role and team win.
    if (asked.insert(Text::Lower(line.address)).second) addresses.push_back(line.address);
  }
  std::vector<Json> known;
  // 450 addresses go out as 0 to 199, 200 to 399 and 400 to 449, one request after the other.
  for (size_t from = 0; from < addresses.size(); from += AtOnce) {
    const size_t to = std::min(from + AtOnce, addresses.size());
    const std::vector<std::string> some(addresses.begin() + static_cast<ptrdiff_t>(from),
                                        addresses.begin() + static_cast<ptrdiff_t>(to));
    const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Post("Users/resolve", {{"emails", some}});
    if (!reply.ok) {
      QueltToasts::ShowKey(reply.NotReady() ? "players.assign.resolveNotReady" : "players.assign.resolveFailed",
                           ToastKind::Error);
      co_return;
    }
    if (reply.data.is_array()) known.insert(known.end(), reply.data.begin(), reply.data.end());
  }
  // The answer is for the scene it was asked in. Merged into another one, it would list people in
  // the wrong place.
  if (!panel_ || !SceneMaker::Instance || scene != TPSaver::SceneId()) co_return;
  // The windows may be closed by now. Then others may have changed the setup.
  if (!QueltPlayerSetupPanel::IsOpen()) panel_->draft_ = Draft<PlayersSetup>(panel_->Now());
  // Counted in lines, not people: of 5 lines with 4 found, one is reported as unknown. An address
  // written twice counts twice.
  const int added = Merge(lines, known), unknown = static_cast<int>(lines.size()) - added;
  panel_->Changed();
  if (added) QueltToasts::Success(QueltLoc::Plural("players.assign.added", added, {added}));
  if (unknown) QueltToasts::Warning(QueltLoc::Plural("players.assign.unknown", unknown, {unknown}));
  if (added) Refill();
}

// Everybody who opens the space can read its setup, so it holds names, never addresses.
int AssignEditor::Merge(const std::vector<Line>& lines, const std::vector<Json>& known) {
  PlayersSetup& setup = panel_->Setup();
  std::vector<RolePreset>& presets = setup.assign.preset;
  int added = 0;
  for (const Line& line : lines) {
    // The server's answers are matched by address and not by position, so their order and any gaps
    // don't matter.
    const auto person = std::ranges::find_if(
        known, [&](const Json& one) { return Text::EqualIgnoringCase(TextOf(one, "email"), line.address); });
    const std::string user = person == known.end() ? "" : TextOf(*person, "id");
    // Nobody has this address. The line isn't counted, and Resolve reports it as unknown.
    if (user.empty()) continue;
    // Looked up by user id, so importing a file again updates the entries instead of doubling
    // them.
    auto preset = std::ranges::find(presets, user, &RolePreset::user);
    // Inserting can move the whole vector, so the iterator is taken from insert.
    if (preset == presets.end()) preset = presets.insert(presets.end(), RolePreset{.user = user});
    if (std::string name = TextOf(*person, "name"); !name.empty()) preset->label = std::move(name);
    // An empty or unrecognised role or team leaves the present one in place. A file can set them
    // but not clear them.
    if (auto role = Named(setup.roles, line.role)) preset->role = std::move(role);
    if (auto team = Named(setup.teams, line.team)) preset->team = std::move(team);
    ++added;
  }
  return added;
}

}  // namespace Quelt::Creator
