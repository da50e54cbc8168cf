/*
 * Fills the details side of the sheet studio with controls for the selected block, or for the
 * sheet itself when no block is selected. Fill reads the draft and makes the controls, whose
 * actions write back to it: Do for single changes, Type for typed text, Amend for the preset item.
 * After an edit, Follow compares Shape with that of the last fill and rebuilds only if they
 * differ, so a field somebody is typing in stays in place. Many actions keep the id, language or
 * index they were built with and look the block up again when they run.
 */
#include "app/activity/documents/studio/SheetDetails.h"

#include "app/activity/documents/studio/SheetStudio.h"
#include "app/activity/documents/studio/SheetTemplates.h"
#include "app/activity/items/QueltItems.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/HintApart.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float AreaHeight = 150;
// Limits only the button that adds a column; a table that is already wider is still shown in full.
constexpr size_t MostColumns = 4;
// The place in this list is the place of the choice in AddBlock, whose labels must stay in the
// same order. The same goes for Pages and the labels in AddSheet.
constexpr std::array<const char*, 3> Tones{"info", "warning", "tip"};
constexpr std::array<const char*, 2> Pages{DocDef::Portrait, DocDef::Landscape};

// Rows may differ in length, so the widest one counts: rows of 3 and 1 cells give 3. A table
// without rows or cells counts as 2 wide, which is then the size of the first row added.
size_t Columns(const SheetBlock& block) {
  size_t most = 0;
  for (const auto& row : block.rows) most = std::max(most, row.size());
  return most ? most : 2;
}

// Gives null past the end, for instance when a step was removed after its field was built. Words
// then shows an empty text or drops what was typed.
LocText* At(std::vector<LocText>& list, size_t place) { return place < list.size() ? &list[place] : nullptr; }

// Drops empty parts and repeated words but keeps the order: "fire, exit,, fire" gives fire and
// exit. The comparison minds upper and lower case, so "Fire" would be kept as another word.
std::vector<std::string> Separated(const std::string& typed) {
  std::vector<std::string> words;
  for (const std::string& part : Text::Split(typed, ",")) {
    std::string word = Text::Trim(part);
    if (!word.empty() && std::ranges::find(words, word) == words.end()) words.push_back(std::move(word));
  }
  return words;
}

}  // namespace

SheetDetails::SheetDetails(SheetStudio& studio) : studio_(studio) {
  // A change of view always builds anew, whereas edits and changed items go through Follow and
  // rebuild only if the shape differs. Edits that name a place are left out, as they come from a
  // field that already shows the text.
  studio.Looked.Listen(this, &SheetDetails::Build);
  studio.draft().Edited.Listen(this, [this](const std::string& place) {
    if (place.empty()) Follow();
  });
  QueltItems::Library().MineChanged.Listen(this, &SheetDetails::Follow);
  Build();
}

// A text counts as missing only if it has an entry in some language but none with words in this
// one. With only a German entry, English is missing; a text without entries is missing nowhere.
// Text, caption, steps and table cells are checked, but not the picture for a language.
bool SheetDetails::Misses(const SheetBlock& block, const std::string& language) {
  const auto missing = [&](const LocText& text) { return !text.ByLanguage.empty() && text.In(language).empty(); };
  return missing(block.text) || missing(block.caption) || std::ranges::any_of(block.items, missing) ||
         std::ranges::any_of(block.rows, [&](const auto& row) { return std::ranges::any_of(row, missing); });
}

// Sums up what decides which controls exist: language, block, type, pictures, number of steps,
// item, shown properties and the length of each row. Rows of 3 and 1 cells end in "|3|1". Texts
// are left out on purpose, since with them each typed letter would count as a new shape. A new
// control that depends on other data needs that data in here.
std::string SheetDetails::Shape() const {
  const SheetBlock* block = studio_->Selected();
  std::string shape = studio_->language() + "|";
  if (!block) return shape + studio_->sheet().page + studio_->sheet().audio.value_or("");
  shape += block->id.value_or("") + "|" + block->t + "|" + block->tone + "|" + block->picture.value_or("") + "|" +
           block->pictureFor.In(studio_->language()) + "|" + std::to_string(block->items.size()) + "|" +
           block->item.value_or("") + "|" + Text::Join(block->show, ",");
  for (const auto& row : block->rows) shape += "|" + std::to_string(row.size());
  // Only blocks that show an item depend on the items, so for others a changed library does not
  // alter the shape. It is the count that matters here: a renamed item alone causes no rebuild.
  if (block->t == SheetBlock::ItemProps) shape += "|" + std::to_string(std::ranges::distance(QueltItems::Here()));
  return shape;
}

void SheetDetails::Follow() {
  if (Shape() != shape_) Build();
}

void SheetDetails::Build() {
  Node& page = studio_->window().details();
  // The old controls are cleared only when another block is selected; for the same block the page
  // is just refilled. shown_ still holds the block of the last fill at this point, as Fill sets
  // it.
  if (shown_ != studio_->draft().selected) CreatorUI::Clear(page);  // another block
  CreatorUI::Refill(page, {this, &SheetDetails::Fill});
}

void SheetDetails::Fill() {
  // Taken before any control is made, so that later edits are compared with the state this fill
  // began with.
  shape_ = Shape();
  shown_ = studio_->draft().selected;
  Node& page = studio_->window().details();
  const SheetBlock* block = studio_->Selected();
  if (!block) {
    studio_->window().ChooseNothing();
    return AddSheet(page);
  }
  studio_->window().Choose(SheetTemplates::IconOf(block->t), QueltLoc::Get("docs.block." + block->t),
                           {studio_.Get(), &SheetStudio::DeleteBlock});
  Box& move = CreatorUI::Row(page, "Move", 6, 36);
  CreatorUI::IconButton(move, "Up", "arrow_upward", "docs.block.up.tip", {this, [this] { studio_->MoveBlock(-1); }},
                        ControlSize::Small, ButtonVariant::Secondary);
  CreatorUI::IconButton(move, "Down", "arrow_downward", "docs.block.down.tip",
                        {this, [this] { studio_->MoveBlock(1); }}, ControlSize::Small, ButtonVariant::Secondary);
  AddBlock(page, *block);
  if (block->t != SheetBlock::PageBreak) AddRead(page, *block);
}

// Applies to the block selected when the action runs. Actions that answer later, such as those of
// the media picker, use ChangeBlock with a stored id instead, because the selection may have moved
// on by then.
void SheetDetails::Change(const std::function<void(SheetBlock&)>& change) {
  ChangeBlock(studio_->draft().selected, change);
}

// Looks the block up by id inside the edit, because its place in the list can change when blocks
// are moved or deleted. If it is gone, change is not called.
void SheetDetails::ChangeBlock(const std::string& id, const std::function<void(SheetBlock&)>& change) {
  studio_->draft().Do([&](DocDef& sheet) {
    const auto known = std::ranges::find(sheet.blocks, id, &SheetBlock::id);
    if (known != sheet.blocks.end()) change(*known);
  });
}

// Makes a text field for one LocText of the selected block; of finds that text in whichever block
// it is given. It is used twice: now, to read the text, and at each typing, to find the place to
// write. With lines above 0 the field becomes an area of that height.
TextField& SheetDetails::Words(Node& row, const std::string& place, const char* hintKey, const Find& of, float lines) {
  // Works on a copy because of may change the block: the one for table cells makes short rows
  // longer. Building the panel must not alter the sheet.
  SheetBlock copy = *studio_->Selected();
  const LocText* text = of(copy);
  const std::string now = text ? text->In(studio_->language()) : "";
  TextField& field = lines > 0 ? CreatorUI::Area(row, hintKey, now, {}, lines)
                               : CreatorUI::Field(row, hintKey, now, {}, -1, false, 36);
  // The hint shows the text that readers of this language get until it is written.
  auto* hint = dynamic_cast<::Label*>(field.placeholder());
  if (hint && text && !text->IsEmpty()) hint->SetTags(false).SetText(text->Get(studio_->language()));
  field.changed.Listen(Action<const std::string&>(
      this, [this, of, place, id = copy.id, language = studio_->language()](const std::string& typed) {
        // The key names block, place and language, as in "b1/cell0.2/en", so that each field has
        // its own in each language. The language is the one the field was built for, even if the
        // studio has switched since.
        studio_->draft().Type(*id + "/" + place + "/" + language, [&](DocDef& sheet) {
          const auto known = std::ranges::find(sheet.blocks, id, &SheetBlock::id);
          LocText* written = known == sheet.blocks.end() ? nullptr : of(*known);
          if (written) written->Set(language, Text::Trim(typed));
        });
      }));
  return field;
}

// ---- a block

void SheetDetails::AddBlock(Node& page, const SheetBlock& block) {
  const Find text = [](SheetBlock& open) { return &open.text; };
  if (block.t == SheetBlock::Heading) {
    Words(page, "text", "docs.block.heading.placeholder", text);
    AddPicture(page, block, "docs.block.heading.picture");
  } else if (block.t == SheetBlock::Text) {
    Words(page, "text", "docs.block.text.placeholder", text, AreaHeight);
    CreatorUI::Hint(page, "docs.block.text.hint");
  } else if (block.t == SheetBlock::Picture) {
    AddPicture(page, block, "docs.block.picture.choose");
    AddLanguagePicture(page, block);
    Words(page, "caption", "docs.block.picture.caption", [](SheetBlock& open) { return &open.caption; });
  } else if (block.t == SheetBlock::Table) {
    AddTable(page, block);
  } else if (block.t == SheetBlock::Steps) {
    AddSteps(page, block);
  } else if (block.t == SheetBlock::Callout) {
    // The number handed to the action is a place in Tones, so the third choice, 2, stores "tip".
    CreatorUI::Choice(page, "Tone", {"docs.callout.info", "docs.callout.warning", "docs.callout.tip"},
                      CreatorLists::PlaceIn(Tones, block.tone),
                      {this, [this](int chosen) {
                         Change([&](SheetBlock& open) { open.tone = Tones[static_cast<size_t>(chosen)]; });
                       }});
    Words(page, "text", "docs.block.callout.placeholder", text, AreaHeight);
  } else if (block.t == SheetBlock::ItemProps) {
    AddItem(page, block);
  } else {
    CreatorUI::Hint(page, "docs.block.pagebreak.hint");
  }
}

void SheetDetails::AddRead(Node& page, const SheetBlock& block) {
  Factory::Divider(page);
  CreatorUI::SwitchRow(page, "docs.block.read", "docs.block.read.hint", block.countsAsRead,
                       {this, [this](bool on) { Change([&](SheetBlock& open) { open.countsAsRead = on; }); }});
  TextField& clue = CreatorUI::Field(CreatorUI::LabelledRow(page, "docs.block.clue", 110, "docs.block.clue.tip"),
                                     "docs.block.clue.placeholder", block.clue.value_or(""), {}, -1, false, 36);
  clue.changed.Listen(Action<const std::string&>(this, [this, id = block.id](const std::string& typed) {
    studio_->draft().Type(*id + "/clue", [&](DocDef& sheet) {
      const auto known = std::ranges::find(sheet.blocks, id, &SheetBlock::id);
      const std::string words = Text::Trim(typed);
      // A field that is empty after trimming removes the clue altogether, so the block never
      // stores an empty one from here.
      if (known != sheet.blocks.end()) known->clue = words.empty() ? std::nullopt : std::optional(words);
    });
  }));
}

void SheetDetails::AddPicture(Node& page, const SheetBlock& block, const char* key) {
  Box& row = CreatorUI::Row(page, "Picture", 8, 36);
  Factory::FillWidth(CreatorUI::Button(row, key, ButtonVariant::Secondary, "image",
                                       {this,
                                        [this, id = block.id.value_or("")] {
                                          CreatorMediaPicker::Pick(
                                              "IMG", {this, [this, id](const std::string& link, const std::string&) {
                                                        ChangeBlock(id, [&](SheetBlock& open) { open.picture = link; });
                                                      }});
                                        }},
                                       ControlSize::Small));
  if (!block.picture) return;
  CreatorUI::IconButton(row, "Remove", "close", "docs.block.picture.remove.tip",
                        {this, [this] { Change([](SheetBlock& open) { open.picture.reset(); }); }}, ControlSize::Small);
}

void SheetDetails::AddLanguagePicture(Node& page, const SheetBlock& block) {
  const std::string language = studio_->language();
  const bool has = !block.pictureFor.In(language).empty();
  FieldName(page, "docs.block.picture.forLanguage");
  Box& row = CreatorUI::Row(page, "LanguagePicture", 8, 36);
  // Used for both choosing and removing. An empty link stands for no picture of its own in this
  // language, which is how has tests for it above.
  const auto set = [this, language, id = block.id.value_or("")](const std::string& link) {
    ChangeBlock(id, [&](SheetBlock& open) { open.pictureFor.Set(language, link); });
  };
  Factory::FillWidth(CreatorUI::Button(
      row, has ? "docs.block.picture.forLanguage.change" : "docs.block.picture.forLanguage.choose",
      ButtonVariant::Secondary, "language",
      {this,
       [this, set] {
         CreatorMediaPicker::Pick("IMG", {this, [set](const std::string& link, const std::string&) { set(link); }});
       }},
      ControlSize::Small));
  if (has) {
    CreatorUI::IconButton(row, "Remove", "close", "docs.block.picture.remove.tip", {this, [set] { set(""); }},
                          ControlSize::Small);
  }
  CreatorUI::Hint(page, "docs.block.picture.forLanguage.hint");
}

void SheetDetails::AddTable(Node& page, const SheetBlock& block) {
  const size_t columns = Columns(block);
  CreatorUI::SwitchRow(page, "docs.block.table.header", "", block.header,
                       {this, [this](bool on) { Change([&](SheetBlock& open) { open.header = on; }); }});
  for (size_t i = 0; i < block.rows.size(); ++i) {
    Box& row = CreatorUI::Row(page, "Row" + std::to_string(i), 4, 38);
    for (size_t column = 0; column < columns; ++column) {
      const std::string place = "cell" + std::to_string(i) + "." + std::to_string(column);
      // A row that is too short grows when somebody writes there.
      Words(row, place, "", [i, column](SheetBlock& open) -> LocText* {
        // The row may have been removed since the field was built. Otherwise it grows just far
        // enough: writing in column 2 of a row with 1 cell makes it 3 long, with an empty cell
        // between.
        if (i >= open.rows.size()) return nullptr;
        open.rows[i].resize(std::max(open.rows[i].size(), column + 1));
        return &open.rows[i][column];
      });
    }
    CreatorUI::IconButton(
        row, "Remove", "delete", "docs.block.table.removeRow.tip",
        {this,
         [this, i] {
           Change([&](SheetBlock& open) { open.rows.erase(open.rows.begin() + static_cast<ptrdiff_t>(i)); });
         }},
        ControlSize::Small);
  }
  Box& row = CreatorUI::Row(page, "Change", 6, 34);
  const auto button = [&](const char* key, const char* icon, std::function<void(SheetBlock&)> change) -> QueltButton& {
    QueltButton& made = CreatorUI::Button(row, key, ButtonVariant::Ghost, icon,
                                          {this, [this, change] { Change(change); }}, ControlSize::Small);
    return made;
  };
  button("docs.block.table.addRow", "add", [columns](SheetBlock& open) { open.rows.emplace_back(columns); });
  // Brings every row to the same new length, short ones too: rows of 3 and 1 cells both become 4
  // long.
  button("docs.block.table.addColumn", "add", [columns](SheetBlock& open) {
    for (auto& cells : open.rows) cells.resize(columns + 1);
  }).SetInteractable(columns < MostColumns);
  // With a single column there is no button to remove it, so a table keeps at least one column.
  if (columns < 2) return;
  button("docs.block.table.removeColumn", "remove", [columns](SheetBlock& open) {
    // Takes only from rows that reach the last column. With 3 columns, a row of 3 is cut to 2
    // while a row of 1 stays as it is; without the minimum it would grow to 2.
    for (auto& cells : open.rows) cells.resize(std::min(cells.size(), columns - 1));
  });
}

void SheetDetails::AddSteps(Node& page, const SheetBlock& block) {
  for (size_t i = 0; i < block.items.size(); ++i) {
    Box& row = CreatorUI::Row(page, "Step" + std::to_string(i), 6, 38);
    ::Label& number =
        CreatorUI::Words(row, std::to_string(i + 1), TextRole::BodyStrong, ColorRole::TextSecondary).SetWrap(false);
    Factory::Size(number, 20, 24, 0);
    Words(row, "step" + std::to_string(i), "", [i](SheetBlock& open) { return At(open.items, i); });
    CreatorUI::IconButton(
        row, "Remove", "delete", "docs.block.steps.remove.tip",
        {this,
         [this, i] {
           Change([&](SheetBlock& open) { open.items.erase(open.items.begin() + static_cast<ptrdiff_t>(i)); });
         }},
        ControlSize::Small);
  }
  Factory::FillWidth(CreatorUI::Button(page, "docs.block.steps.add", ButtonVariant::Ghost, "add",
                                       {this, [this] {
                                          Change([](SheetBlock& open) {
                                            // The number in the new step's text is counted when
                                            // the button is pressed, so after two steps it says 3.
                                            // It is ordinary text from then on and does not change
                                            // when steps are removed, unlike the number shown
                                            // before the row.
                                            open.items.emplace_back(
                                                QueltLoc::Get("docs.tpl.procedure.step",
                                                              {static_cast<int64_t>(open.items.size() + 1)}));
                                          });
                                        }}));
}

void SheetDetails::AddItem(Node& page, const SheetBlock& block) {
  const auto here = QueltItems::Here();
  std::vector<ItemDef> items(here.begin(), here.end());
  // Sorted by name for the list. names and ids are filled from this order, so one place in the
  // list means the same item in all three.
  std::ranges::sort(items, [](const auto& a, const auto& b) { return Text::Order(a.Name(), b.Name()) < 0; });
  Box& row = CreatorUI::LabelledRow(page, "docs.block.itemProps.item", 90);
  if (items.empty()) {
    CreatorUI::Label(row, "docs.block.itemProps.noItems", TextRole::BodySmall, ColorRole::TextMuted);
    return;
  }
  std::vector<std::string> names, ids;
  for (const ItemDef& item : items) {
    names.push_back(item.Name());
    ids.push_back(item.id);
  }
  // One is chosen from the start; that alone is nothing to take back.
  if (!block.item) {
    studio_->draft().Amend([&](DocDef& sheet) {
      const auto known = std::ranges::find(sheet.blocks, block.id, &SheetBlock::id);
      if (known != sheet.blocks.end()) known->item = ids[0];
    });
  }
  // Reads the item from the draft again, as the preset above may just have set it. An item that is
  // no longer here gives -1, and then no property switches are shown.
  const int chosen = CreatorLists::PlaceIn(ids, studio_->Selected()->item.value_or(""), -1);
  CreatorUI::Dropdown(row, names, chosen, {this, [this, ids](int at) {
                                             Change([&](SheetBlock& open) {
                                               open.item = ids[static_cast<size_t>(at)];
                                               // The shown keys belong to the former item. An empty
                                               // list stands for all properties, so the new item
                                               // starts with everything shown.
                                               open.show.clear();
                                             });
                                           }});
  if (chosen < 0) return;
  const ItemDef& item = items[static_cast<size_t>(chosen)];
  HintApart(page, "docs.block.itemProps.hint");
  std::vector<std::string> keys;
  for (const ItemProperty& property : item.properties) keys.push_back(property.key);
  for (const ItemProperty& property : item.properties) {
    const bool shown = block.show.empty() || std::ranges::count(block.show, property.key);
    Toggle& toggle = CreatorLists::SwitchRow(page, DocPages::Say(property.name, studio_->language(), property.key),
                                             shown, {this, [this, keys, key = property.key](bool on) {
                                                       Change([&](SheetBlock& open) {
                                                         // An empty list means all, so it is written out
                                                         // before one key is taken away: with a, b and c,
                                                         // switching off b stores [a, c]. Switching b on
                                                         // again gives [a, c, b], and the erase before it
                                                         // keeps a key from standing there twice.
                                                         if (open.show.empty()) open.show = keys;
                                                         std::erase(open.show, key);
                                                         if (on) open.show.push_back(key);
                                                       });
                                                     }});
    // With [a] stored, the switch of a is locked while the others can still be switched on. An
    // item with a single property has its switch locked from the start.
    toggle.SetInteractable(!shown || (block.show.empty() ? keys : block.show).size() > 1);  // none would show all again
  }
}

// ---- the sheet itself

void SheetDetails::AddSheet(Node& page) {
  const DocDef& sheet = studio_->sheet();
  CreatorUI::Label(page, "docs.sheet.settings", TextRole::BodyStrong);
  CreatorUI::Hint(page, "docs.sheet.pickBlock");
  FieldName(page, "docs.sheet.page");
  CreatorUI::Choice(page, "PageSize", {"docs.sheet.page.portrait", "docs.sheet.page.landscape"},
                    CreatorLists::PlaceIn(Pages, sheet.page),
                    {this, [this](int chosen) {
                       studio_->draft().Do([&](DocDef& open) { open.page = Pages[static_cast<size_t>(chosen)]; });
                       studio_->Turn(1);
                     }});
  FieldName(page, "docs.sheet.keywords");
  CreatorUI::Field(page, "docs.sheet.keywords.placeholder", Text::Join(sheet.keywords, ", "), {})
      .changed.Listen(Action<const std::string&>(this, [this](const std::string& typed) {
        // The list is split anew at each change, but the field keeps what was typed. Keywords are
        // not part of Shape, so an unfinished "fire, " is not rewritten under the cursor.
        studio_->draft().Type("keywords", [&](DocDef& open) { open.keywords = Separated(typed); });
      }));
  CreatorUI::Hint(page, "docs.sheet.keywords.hint");
  AddAudio(page);
}

void SheetDetails::AddAudio(Node& page) {
  const DocDef& sheet = studio_->sheet();
  // Link and name are set in one edit, so a recording never keeps the name of the one before it.
  const auto set = [this](std::optional<std::string> link, std::optional<std::string> name) {
    studio_->draft().Do([&](DocDef& open) {
      open.audio = std::move(link);
      open.audioName = std::move(name);
    });
  };
  FieldName(page, "docs.sheet.audio");
  Box& row = CreatorUI::Row(page, "Audio", 8, 36);
  // Shows the title if there is one, else the link, else the words for no audio. The picker's
  // empty title is stored as none, so such audio shows its link.
  std::string name = sheet.audioName.value_or("");
  if (name.empty()) name = sheet.audio.value_or("");
  if (name.empty()) name = QueltLoc::Get("docs.sheet.audio.none");
  ::Label& label = CreatorUI::Words(row, name).SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(label, 10, 24, 1);
  CreatorUI::Button(row, "zones.ambient.change", ButtonVariant::Secondary, "music_note",
                    {this,
                     [this, set] {
                       CreatorMediaPicker::PickAmbient({this, [set](const std::string& link, const std::string& title) {
                                                          set(link,
                                                              title.empty() ? std::nullopt : std::optional(title));
                                                        }});
                     }},
                    ControlSize::Small, "zones.ambient.change.tip");
  if (sheet.audio) {
    CreatorUI::IconButton(row, "Remove", "close", "docs.sheet.audio.clear", {this, [set] { set({}, {}); }},
                          ControlSize::Small);
  }
  CreatorUI::Hint(page, "docs.sheet.audio.hint");
}

}  // namespace Quelt::Creator
