/*
 * Runs the one studio window, which shows either the lists of substances and reactions or an
 * editor for one of them. Open and the two Edit methods replace the current modal through Show. An
 * editor leads back to its list by two ways: its Saved event, or closing, where Guard and Leave
 * first ask the unsaved form. The id in edited_ is carried across that change, so the list can
 * scroll to the entry that was being edited.
 */
#include "app/lab/studio/LabStudio.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/lab/studio/LabLibrary.h"
#include "app/lab/studio/LabReactionEditor.h"
#include "app/lab/studio/LabTry.h"
#include "app/lab/studio/SubstanceEditor.h"
#include "app/network/UnsavedForm.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

using namespace Creator;
using Factory = UI::QueltUIFactory;

LabStudio& LabStudio::Ensure() {
  if (!instance_) {
    // The component lives in the kept scene and is made on first use. The listener is added in the
    // same branch, so it is registered once per instance, not at each opening.
    instance_ = Scenes::Kept().Add("QueltLabStudio").Add<LabStudio>();
    LabSubstances::Changed->Listen(instance_.Get(), &LabStudio::FillList);
  }
  return *instance_;
}

void LabStudio::Open(Page page) {
  if (DeviceManager::IsMobile() || DeviceManager::IsHeadset())
    return UI::QueltToasts::ShowKey("lab.studio.pcOnly", UI::ToastKind::Info);
  // The library is loaded before ShowList reads the substances and reactions.
  LabLibrary::Load();
  Ensure().ShowList(page);
}

// Replaces what was open.
Node& LabStudio::Show(const char* name, const char* title, Vector2 size, const Action<>& closing) {
  // The list belongs to the modal that is about to go. With list_ cleared, a change of substances
  // while an editor is open makes FillList return at once.
  list_ = nullptr;
  modal_ = CreatorUI::MakeModal(name, title, size.x, size.y);
  modal_->Closing.Listen(closing);
  return modal_->body->node();
}

// ---- the lists

void LabStudio::ShowList(Page page) {
  page_ = page;
  Node& body = Show("QueltLabStudio", "lab.studio.title", {880, 820}, {this, &LabStudio::Close});
  CreatorUI::Tabs(body, "Pages", {"lab.studio.substances", "lab.studio.reactions"}, static_cast<int>(page),
                  {this, [this](int chosen) { ShowList(static_cast<Page>(chosen)); }});
  list_ = CreatorUI::Column(body, "List", 6).node();
  FillList();
  const bool substances = page == Page::Substances;
  CreatorUI::Button(*modal_->footer, substances ? "lab.studio.newSubstance" : "lab.studio.newReaction",
                    ButtonVariant::Primary, "add", {this, [substances] {
                                                      // A new entry gets its id before the editor opens,
                                                      // so edited_ can find its row once it has been
                                                      // saved.
                                                      if (substances)
                                                        EditSubstance({.id = LabLibrary::NewId("sub_")});
                                                      else
                                                        EditReaction({.id = LabLibrary::NewId("rx_")});
                                                    }});
  modal_->Show(true);
  // Rows are looked up by the id they were made with. There is none after a plain opening, nor for
  // a new entry that was given up, and then the list stays at its top.
  const Node* row = edited_.empty() ? nullptr : list_->Child(edited_);
  // Cleared after one use, so that switching tabs later does not scroll to the same entry again.
  edited_.clear();
  auto* view = row ? row->Above<ScrollView>() : nullptr;
  if (!view) return;
  // The rows were only just made and have no final places yet, so the layout is computed now;
  // scrolling to the row depends on it.
  Layout::Rebuild(modal_->body->node());
  view->Show(*row->Get<Box>(), 8);
}

// Serves both the first filling and each change of the substances. It clears the list first, so
// calling it repeatedly adds no duplicates.
void LabStudio::FillList() {
  if (!list_) return;
  CreatorUI::Clear(*list_);
  if (page_ == Page::Substances)
    ListSubstances(*list_);
  else
    ListReactions(*list_);
}

void LabStudio::ListSubstances(Node& page) {
  const auto add = [&](const SubstanceDef& one) {
    Box& row = ListRow(page, one.id, 44);
    CreatorUI::Dot(row, one.DotColour(), 18);
    Factory::Size(CreatorUI::Words(row, one.Name()), -1, -1, 1);
    if (one.builtIn) return;
    // The callback holds a copy of the definition, so it does not depend on the list that is being
    // walked here.
    CreatorUI::IconButton(row, "Edit", "edit", "lab.studio.edit", {this, [one] { EditSubstance(one); }},
                          ControlSize::Small);
  };
  // What makers have added comes first: it can be changed.
  for (const bool builtIn : {false, true}) {
    if (builtIn) CreatorUI::Overline(page, "lab.studio.builtIn");
    for (const SubstanceDef& one : LabSubstances::All()) {
      // Substances marked onlyMade appear in neither of the two groups.
      if (!one.onlyMade && one.builtIn == builtIn) add(one);
    }
  }
}

void LabStudio::ListReactions(Node& page) {
  for (const ReactionDef& one : LabSubstances::AllReactions()) {
    Box& row = ListRow(page, one.id, 54);
    CreatorUI::Icon(row, "science", 22, ColorRole::Accent);
    std::string words;
    for (const auto& [id, amount] : one.uses) {
      const SubstanceDef* substance = LabSubstances::Get(id);
      // An id that is no substance is shown as it stands, except "co2", which has a text of its
      // own. A reaction that uses two things reads "A + B".
      const std::string other = id == "co2" ? QueltLoc::Get("lab.studio.co2") : id;
      words += (words.empty() ? "" : " + ") + (substance ? substance->Name() : other);
    }
    Box& lines = CreatorUI::Column(row, "Words", 1);
    Factory::Size(lines, 10, -1, 1);
    CreatorUI::Words(lines, one.Name(), TextRole::BodyStrong).SetTags(false);
    CreatorUI::Words(lines, words, TextRole::Caption, ColorRole::TextSecondary).SetTags(false);
    CreatorUI::IconButton(row, "Try", "visibility", "lab.studio.try", {this, [one] { LabTry::Run(one); }},
                          ControlSize::Small);
    if (!one.builtIn)
      CreatorUI::IconButton(row, "Edit", "edit", "lab.studio.edit", {this, [one] { EditReaction(one); }},
                            ControlSize::Small);
  }
}

// ---- the editors

// Escape, the cross and a click beside the window lose nothing.
template <class Editor>
void LabStudio::Guard(Editor& editor, Page page) {
  // The form sits on the editor's own node and asks that editor through references, so the two
  // belong together. Both callbacks are set while the form is being added.
  auto& form = editor.node().template Add<UnsavedForm>([&editor](UnsavedForm& made) {
    made.isChanged = [&editor] { return editor.IsChanged(); };
    made.save = [&editor] { return editor.Save(); };
  });
  modal_->Closing.Listen(&form, [&form, page] { Leave(Ref(form), page).Forget(); });
}

// Waits for the form's answer. If it may not close, nothing is opened and the editor stays;
// otherwise Open replaces it with the list.
Task<> LabStudio::Leave(Ref<UnsavedForm> form, Page page) {
  if (co_await form->MayClose()) Open(page);
}

// The order counts: Show makes the modal that Guard listens to and whose footer Fill uses. The
// closing action passed to Show is empty, because Guard adds the one that goes back to the list.
void LabStudio::EditSubstance(const SubstanceDef& substance) {
  LabStudio& studio = Ensure();
  studio.edited_ = substance.id;
  Node& body = studio.Show("QueltLabSubstance", "lab.studio.substance", {720, 820}, {});
  // The draft is a copy, so edits do not reach the definition that was passed in.
  auto& editor = body.Add<SubstanceEditor>([&](SubstanceEditor& made) { made.draft = SubstanceDef(substance); });
  editor.Saved.Listen(Action<>(&studio, [] { Open(Page::Substances); }));
  studio.Guard(editor, Page::Substances);
  editor.Fill(studio.modal_->footer->node());
  studio.modal_->Show(true);
}

// Works as EditSubstance does, with the reactions as the page to return to.
void LabStudio::EditReaction(const ReactionDef& reaction) {
  LabStudio& studio = Ensure();
  studio.edited_ = reaction.id;
  Node& body = studio.Show("QueltLabReaction", "lab.studio.reaction", {760, 840}, {});
  auto& editor = body.Add<LabReactionEditor>([&](LabReactionEditor& made) { made.draft = ReactionDef(reaction); });
  editor.Saved.Listen(Action<>(&studio, [] { Open(Page::Reactions); }));
  studio.Guard(editor, Page::Reactions);
  editor.Fill(studio.modal_->footer->node());
  studio.modal_->Show(true);
}

// Each keystroke callback writes straight into the name it was given by reference. The field's
// node is named after its text key, and AskForName relies on that.
void LabStudio::Names(Node& parent, LocText& name) {
  for (const auto& [language, key] : {std::pair("en", "lab.studio.nameEn"), std::pair("fr", "lab.studio.nameFr")}) {
    Box& row = CreatorUI::LabelledRow(parent, key, LabelWidth);
    CreatorUI::Field(
        row, "", name.In(language),
        Action<const std::string&>([&name, language](const std::string& typed) { name.Set(language, typed); }))
        .node()
        .name = key;
  }
}

void LabStudio::AskForName(Node& form) {
  for (const TextField* field : form.AllBelow<TextField>()) {
    // The prefix matches the node names that Names gives to both language fields, so both are
    // marked. Renaming those keys would break this link.
    if (field->node().name.starts_with("lab.studio.name")) UI::QueltField::Refuse(*field);
  }
  UI::QueltToasts::ShowKey("lab.studio.needName", UI::ToastKind::Warning);
}

}  // namespace Quelt::Interactables
