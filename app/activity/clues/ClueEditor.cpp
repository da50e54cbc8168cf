/*
 * Builds the controls for one optional clue, either inside a page of the caller or in a window of
 * its own. The handlers of a card share one copy of the clue, change a part of it and hand the
 * whole copy to the caller's save; where the set of controls must change too, they ask for a
 * redraw. The window puts its own save and redraw in between, so the caller's page is redrawn only
 * on closing. The language being written and the window are kept for the run.
 */
#include "app/activity/clues/ClueEditor.h"

#include "app/activity/clues/KitSettings.h"
#include "app/activity/clues/QueltClues.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/language/PageDocument.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/saving/SavedLine.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float LabelWidth = 124;
constexpr int WindowOrder = 29009;  // above the studios from which it opens

struct State {
  std::string language;  // empty until somebody chooses one
  Own<CreatorModal> window;
  // The redraw of whoever opened the window last; each opening replaces it.
  Action<> afterWindow;
};
PerRun<State> state;

// One clue while its controls are there. They all change the same copy.
struct OpenClue {
  // Handlers hold this through a shared pointer, because each save passes the whole clue: with
  // copies of their own, a later save would bring back old values of the other fields.
  ClueDef clue;
  ClueEditor::Edit edit;
  void Save() const { edit.save(clue); }
};
using Shared = std::shared_ptr<OpenClue>;

// "knife" or "clue:knife", but not where the clue itself stands.
bool Names(const Json& block, const std::string& clue) {
  if (const auto* text = block.get_ptr<const std::string*>()) return *text == clue || text->ends_with(":" + clue);
  if (!block.is_structured()) return false;
  for (const auto& [key, value] : block.items()) {
    // A string under "id" is skipped, since that is where the clue states its own id. An "id" that
    // holds an object or a list is still searched, and lists are walked like objects.
    if ((key != "id" || !value.is_string()) && Names(value, clue)) return true;
  }
  return false;
}

// Tasks, roles, documents or scripts ask for it by its id: by another one they would never find it.
bool IsAskedFor(const std::string& clue) {
  const ProjectRepository& scripts = ProjectRepository::Instance();
  return std::ranges::any_of(*RuntimeMadeObject::All,
                             [&](const RuntimeMadeObject* thing) {
                               return Names(ReadJson(thing->CurrentProps()).OrDefault(), clue);
                             }) ||
         std::ranges::any_of(scripts.PageIds(), [&](const std::string& id) {
           const ProjectRepository::Page page = scripts.TryGetPage(id);
           return page && Names(Record::ToTree(*page), clue);
         });
}

void SetTitle(OpenClue& open, const std::string& typed) {
  const std::string title = Text::Cut(Text::Trim(typed), ClueDef::LongestTitle), before = open.clue.Title();
  // The old title has to be read before the new one is set. An id that was made from it follows
  // the title, while an id that somebody typed by hand stays.
  const bool follows = !QueltClues::Slug(before).empty() && QueltClues::IsMadeFrom(open.clue.id, before);
  const bool unnamed = open.clue.title.IsEmpty();
  open.clue.title.Set(ClueEditor::Language(), title);
  // The search for askers comes last because it reads every thing and every page, and the cheaper
  // tests often settle it before. If both titles give the same slug, the id stays, so a change the
  // slug doesn't show never takes a new id.
  if ((follows || unnamed) && !title.empty() && QueltClues::Slug(title) != QueltClues::Slug(before) &&
      !IsAskedFor(open.clue.id))
    open.clue.id = QueltClues::FreeId(title);
  open.Save();
}

void AddWords(Node& card, const Shared& open) {
  LanguageRow::Named(card, "kit.clue.words", ClueEditor::Language(), [open](const std::string& code) {
    // Kept outside the card, so that the fields built by the redraw read their words in the new
    // language.
    state->language = code;
    open->edit.redraw();
  });
  FieldName(card, "kit.clue.title");
  TextField& title = CreatorUI::Field(card, "kit.clue.title.placeholder", open->clue.title.In(ClueEditor::Language()),
                                      [open, &card](const std::string& typed) {
                                        // Kept to see whether the new title changed the id. If so,
                                        // only the id field is refreshed, and quietly, so that its
                                        // own handler doesn't run; a redraw would replace the
                                        // title field in use.
                                        const std::string id = open->clue.id;
                                        SetTitle(*open, typed);
                                        if (id == open->clue.id) return;
                                        if (Node* field = card.Find("ClueId"))
                                          field->Get<TextField>()->SetQuietly(open->clue.id);
                                      });
  title.node().name = "ClueTitle";
  title.limit = ClueDef::LongestTitle;
  FieldName(card, "kit.clue.text");
  CreatorUI::Area(
      card, "kit.clue.text.placeholder", open->clue.text.In(ClueEditor::Language()),
      [open](const std::string& typed) {
        open->clue.text.Set(ClueEditor::Language(), Text::Trim(typed));
        open->Save();
      },
      70)
      .node()
      .name = "ClueText";
}

bool HasTools() { return KitSettings::Now() && !KitSettings::Now()->tools.empty(); }
bool HasCategories() { return KitSettings::Now() && !KitSettings::Now()->categories.empty(); }

void AddCategory(Node& card, const Shared& open) {
  Box& row = CreatorUI::LabelledRow(card, "kit.clue.category", LabelWidth, "kit.clue.category.tip");
  const auto categories = [] {
    std::vector<CreatorLists::Option> all{{"", QueltLoc::Get("kit.clue.category.none")}};
    if (const KitSettings* kit = KitSettings::Now()) {
      for (const ClueCategory& category : kit->categories) all.push_back({category.id, category.name.Get()});
    }
    return all;
  };
  const KitSettings* kit = KitSettings::Now();
  // A category that the kit doesn't have is shown as none, but the clue keeps its id until
  // somebody chooses in the list.
  const bool known = kit && kit->Category(open->clue.category);
  CreatorLists::Dropdown(row, categories, known ? open->clue.category : "", [open](const std::string& chosen) {
    open->clue.category = chosen;
    open->Save();
  });
  if (!HasCategories()) CreatorLinks::ToTool(card, "kit.clue.category.none.hint", "kit");
}

void AddPicture(Node& card, const Shared& open) {
  std::vector<std::string> names, values;
  // Names and values grow together, so a place in the list is also the place of its value.
  auto offer = [&](const char* key, const char* value) {
    names.push_back(QueltLoc::Get(key));
    values.emplace_back(value);
  };
  if (open->edit.hasPicture) offer("kit.clue.picture.source", ClueDef::PictureSource);
  offer("kit.clue.picture.none", ClueDef::PictureNone);
  if (open->clue.HasChosenPicture()) offer("kit.clue.picture.chosen", open->clue.picture.c_str());
  // This must stay the last entry: the handler knows it by its place, and its value is never saved
  // in a clue.
  offer("kit.clue.picture.library", "library");
  const auto placeNow = [open, values] { return CreatorLists::PlaceIn(values, open->clue.picture); };
  Box& row = CreatorUI::LabelledRow(card, "kit.clue.picture", LabelWidth);
  DropDown& list = CreatorUI::Dropdown(row, names, placeNow(), {});
  list.changed.Listen(Action<int>(&list, [&list, open, values, placeNow](int picked) {
    // With source, none and library there are three values: picking 1 gives 2 < 3 and is saved,
    // picking 2 gives 3 < 3, which is false, and opens the picker.
    if (picked + 1 < static_cast<int>(values.size())) {
      open->clue.picture = values[static_cast<size_t>(picked)];
      open->Save();
      return;
    }
    list.SetQuietly(placeNow());  // until another one is chosen
    CreatorMediaPicker::Pick("IMG", [open](const std::string& link, const std::string&) {
      open->clue.picture = link;
      open->Save();
      // The list was built before this link was chosen, so only a new one can offer it as the
      // chosen picture.
      open->edit.redraw();
    });
  }));
}

void AddId(Node& card, const Shared& open) {
  Box& row = CreatorUI::LabelledRow(card, "kit.clue.id", LabelWidth, "kit.clue.id.tip");
  CreatorUI::Field(row, "kit.clue.id.placeholder", open->clue.id,
                   [open](const std::string& typed) {
                     const std::string id = QueltClues::Slug(typed);
                     // An empty slug or the same id changes nothing. The redraw below runs in each
                     // case, so the field goes back to the id that the clue really has.
                     if (!id.empty() && id != open->clue.id) {
                       if (QueltClues::Uses(id)) {
                         UI::QueltToasts::ShowKeyWith("kit.clue.id.taken", UI::ToastKind::Warning, {id});
                       } else {
                         open->clue.id = id;
                         open->Save();
                       }
                     }
                     open->edit.redraw();
                   })
      .node()
      .name = "ClueId";
  // One use is the clue itself, so only a second one means a duplicate. For a newly typed id,
  // above, a single use already means that it is taken.
  if (QueltClues::Uses(open->clue.id) > 1)
    CreatorUI::Tone(CreatorUI::Hint(card, "kit.clue.id.duplicate", {open->clue.id}), ColorRole::Warning);
}

void AddWays(Node& card, const Shared& open) {
  const auto choice = [&](const char* key, std::string ClueDef::* word, const char* first, const char* second) {
    // The inner handler copies what it needs, since it runs long after this function has returned.
    // The member pointer lets one piece of code serve both words.
    FormRows(card, LabelWidth).Word(key, {first, second}, open->clue.*word, [=](const std::string& chosen) {
      open->clue.*word = chosen;
      open->Save();
    });
  };
  choice("kit.clue.notify", &ClueDef::notify, ClueDef::Toast, ClueDef::Silent);
  choice("kit.clue.when", &ClueDef::when, ClueDef::Always, ClueDef::DuringSearch);
}

void FillWindow(const std::shared_ptr<ClueEditor::Edit>& held) {
  CreatorModal& window = *state->window;
  ClueEditor::Edit inside = *held;
  inside.save = [held](const std::optional<ClueDef>& clue) {
    // The window's copy is renewed before the caller gets the clue, because a refill builds the
    // controls from it and would otherwise show the clue as it was on opening.
    held->now = clue;
    held->save(clue);
  };
  // Refills this window only. The caller's own redraw waits in the state until the window closes.
  inside.redraw = {&window, [&window, held] { window.Refill(Action<>([held] { FillWindow(held); })); }};
  ClueEditor::Build(*window.body, inside);
  SavedLine::Add(*window.footer, {});
  PartWatch::On(*window.footer, held->part);
  CreatorUI::Button(*window.footer, "common.done", ButtonVariant::Primary, "check",
                    {&window, &CreatorModal::RaiseClosing});
}

}  // namespace

std::string ClueEditor::Language() { return state->language.empty() ? QueltLoc::Language() : state->language; }

void ClueEditor::Build(Node& page, const Edit& edit) {
  Toggle& gives = CreatorUI::SwitchRow(page, "kit.clue.adds", edit.hintKey, edit.now.has_value(), [edit](bool on) {
    // Switching off saves no clue, and switching on again starts a fresh one from the given words,
    // not the one that was there.
    edit.save(on ? std::optional(ClueDef::Fresh(edit.words)) : std::nullopt);
    edit.redraw();
  });
  gives.node().parent()->name = "AddsClue";
  if (!edit.now) return;
  if (!HasTools()) CreatorLinks::ToTool(page, "kit.clue.noKit", "kit");
  const auto open = std::make_shared<OpenClue>(OpenClue{*edit.now, edit});
  Box& card = CreatorUI::Card(page, "Clue", ColorRole::SurfaceRaised, 12, 14, 8);
  // Both links lead to the settings of the kit: what one makes there shows here.
  QueltPlayers::SetupChanged->Listen(
      Action<>(&card, [redraw = edit.redraw, tools = HasTools(), categories = HasCategories()] {
        // Compared with what held when the card was built: going from no categories to one
        // redraws, going from one to two doesn't.
        if (tools != HasTools() || categories != HasCategories()) redraw();
      }));
  AddWords(card, open);
  AddCategory(card, open);
  AddPicture(card, open);
  AddId(card, open);
  AddWays(card, open);
}

QueltButton& ClueEditor::Button(Node& parent, const Edit& edit) {
  // The button keeps a copy of the edit, so it opens the clue as it was when the button was built.
  // The caller's redraw has to build it anew after a change.
  QueltButton& button = CreatorUI::Button(
      parent, "", edit.now ? ButtonVariant::Secondary : ButtonVariant::Ghost, "lightbulb", [edit] { Open(edit); },
      ControlSize::Small, "kit.clue.button.tip");
  button.node().name = "Clue";
  // The title is a creator's own text, so tags in it are shown as they are typed.
  button.label->SetTags(false)
      .SetText(edit.now ? QueltLoc::Get("kit.clue.button.on", {edit.now->Title()})
                        : QueltLoc::Get("kit.clue.button.off"))
      .SetWrap(false)
      .SetOverflow(Overflow::Ellipsis);
  return button;
}

void ClueEditor::Open(Edit edit) {
  if (!state->window) {
    state->window = CreatorUI::MakeModal("QueltClueWindow", "kit.clue.window", 600, 0, true, WindowOrder);
    // Listened to once, when the window is made. It reads the redraw from the state at closing
    // time, so it serves the latest opener and not the first.
    state->window->Closing.Listen(Action<>([] {
      state->window->Show(false);
      state->afterWindow();
    }));
  }
  state->afterWindow = edit.redraw;
  state->window->Refill(Action<>([held = std::make_shared<Edit>(edit)] { FillWindow(held); }));
  state->window->Show(true);
}

}  // namespace Quelt::Creator
