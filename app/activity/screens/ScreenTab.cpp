/*
 * Builds the inspector page on which makers set up a screen, and registers the role that turns an
 * object into one. Show lays out the part for the chosen kind of content, then look and place.
 * Controls write back through Edit or, for the sliders, ChangeSoon, and ask for a rebuild where
 * the change alters the controls themselves. Since a callback can run later than the page was
 * built, those that refer to a line or picture by index check it again. Texts are read and written
 * in the language held by the tab, which outlasts a rebuild.
 */
#include "app/activity/screens/ScreenTab.h"

#include "app/activity/items/QueltItem.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/activity/screens/ScreenValues.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/Picker.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/MediaRow.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/panels/TranslationHint.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

constexpr std::array Distances{2.0f, 4.0f, 6.0f, 10.0f};     // metres
// 0 stands for no change at all and is worded that way on the page.
constexpr std::array Every{0.0f, 3.0f, 5.0f, 10.0f, 20.0f};  // seconds
constexpr std::array Tops{3, 5, 10};

std::string NumberWords(float number) { return UI::QueltNumbers::Say(number, "0.##"); }

void MakeScreen(RuntimeMadeObject& object, const ObjectRole::Done& done) {
  ScreenBlock block;
  // Chooses the side that the maker is looking at. Without an eye in the scene the block keeps its
  // default face.
  if (const Node* eye = QueltViewer::Eye()) block.face = ScreenFace::FaceToward(object.node(), eye->position());
  ScreenLine line{.size = ScreenLine::Large};
  line.text.Set(object.myName);
  // The object's name is the first text, so that a new screen isn't blank.
  block.content.lines = {line};
  QueltRecords::Write(object, QueltObjectScreen::Kind, Record::ToTree(block, Record::Blocks));
  QueltToasts::ShowKey("screens.made", ToastKind::Success);
  done(true);
}

CreatorUI::Keys KeysOf(const std::vector<std::string>& keys) { return {keys.begin(), keys.end()}; }

// Puts keys together around the stored values, in their order. Choices report an index into that
// same order, so it must not be changed here.
std::vector<std::string> KeyList(const std::string& start, const auto& values, const std::string& end = "") {
  std::vector<std::string> keys;
  for (const char* value : values) keys.push_back(start + value + end);
  return keys;
}

}  // namespace

// The tab and the role are tied together by the kind of the record: it is the role's id and also
// names the tab that belongs to it.
void ScreenTab::Register() {
  QueltInspectorTabs::Register<ScreenTab>();
  QueltObjectRoles::Register({.id = QueltObjectScreen::Kind,
                              .icon = "text_fields_lg",
                              .titleKey = "roles.screen",
                              .lineKey = "roles.screen.line",
                              .tabId = QueltObjectScreen::Kind,
                              .order = 50,
                              .category = "look",
                              .chipKey = "parts.chip.screen",
                              .can = &QueltRecords::CanBecomeFixed,
                              .make = &MakeScreen});
}

bool ScreenTab::Applies(const RuntimeMadeObject& object) const {
  const auto* screen = object.node().Get<QueltObjectScreen>();
  // Screens that are media are left out, so their objects don't get this tab.
  return screen && !screen->IsMedia();
}

// ---- the page

template <class Values, class Say, class Of>
void ScreenTab::AddList(Node& page, const std::string& key, const Values& values, Say say, Of of) {
  // The accessor is used twice: here on the block as it is, to find the current choice, and below
  // on the one being edited. It must therefore work for const and for changeable blocks, as member
  // pointers and the generic lambdas do.
  const auto& now = std::invoke(of, feature()->block());
  CreatorLists::Values(CreatorUI::LabelledRow(page, key, InspectorTab::LabelWidth, key + ".tip"), values, now, say,
                       {this, [this, of](const auto& chosen) {
                          this->Edit([&](ScreenBlock& block) { std::invoke(of, block) = chosen; });
                        }});
}

void ScreenTab::Show(Node& page, QueltObjectScreen& screen) {
  // Starts with the language of the interface and keeps whatever the maker picks afterwards.
  if (language_.empty()) language_ = QueltLoc::Language();
  const ScreenContent& content = screen.block().content;
  const std::vector<std::string> kinds = KeyList("screens.kind.", ScreenContent::Kinds),
                                 tips = KeyList("screens.kind.", ScreenContent::Kinds, ".tip");
  CreatorUI::Choice(page, "Kind", KeysOf(kinds), CreatorLists::PlaceIn(ScreenContent::Kinds, content.kind),
                    {this,
                     [this](int at) {
                       const char* kind = ScreenContent::Kinds[static_cast<size_t>(at)];
                       // Choosing the current kind again changes nothing. Otherwise only the kind
                       // is replaced: lines, pictures and list settings stay in the block and are
                       // there again when the maker switches back.
                       if (feature() && feature()->block().content.kind != kind)
                         Edit([&](ScreenBlock& block) { block.content.kind = kind; }, true);
                     }},
                    {"text_fields_lg", "image", "timeline"}, KeysOf(tips));
  if (content.kind == ScreenContent::Pictures)
    AddPictures(page);
  else if (content.kind == ScreenContent::List)
    AddRanking(page);
  else
    AddLines(page);

  Factory::Divider(page);
  CreatorUI::Overline(page, "screens.look");
  // Returns a function that words a stored value by its key. It holds its own copy of the
  // beginning, as the page uses it after this call has ended.
  const auto named = [](const std::string& start) {
    return [start](const std::string& value) { return QueltLoc::Get(start + value); };
  };
  AddList(page, "screens.style", ScreenBlock::Styles, named("screens.style."), &ScreenBlock::style);
  AddList(
      page, "screens.readFrom", Distances,
      [](float metres) { return QueltLoc::Get("objects.reach.metres", {NumberWords(metres)}); },
      &ScreenBlock::readFrom);
  AddList(page, "screens.face", ScreenBlock::Faces, named("screens.face."), &ScreenBlock::face);
  AddPlace(page);
  Factory::FillWidth(CreatorUI::Button(page, "screens.stop", ButtonVariant::Ghost, "delete",
                                       {this,
                                        [this] {
                                          // The screen may be gone by the time of the click.
                                          if (!feature()) return;
                                          feature()->Remove();
                                          QueltToasts::ShowKey("screens.stopped");
                                        }},
                                       ControlSize::Small, "screens.stop.tip"));
}

// ---- lines

template <class F>
void ScreenTab::EditLine(size_t index, F change, bool rebuild) {
  Edit(
      [&](ScreenBlock& block) {
        // The line may have been removed since the control was made; then the edit does nothing.
        if (index < block.content.lines.size()) change(block.content.lines[index]);
      },
      rebuild);
}

void ScreenTab::AddLines(Node& page) {
  LanguageRow::Named(page, "screens.lines", language_, {this, [this](const std::string& code) {
                                                          language_ = code;
                                                          // The fields were filled with the words of the
                                                          // former language, so the page has to be made again.
                                                          QueltInspectorTabs::Rebuild(Id());
                                                        }});
  const size_t lines = feature()->block().content.lines.size();
  for (size_t i = 0; i < lines; ++i) AddLine(page, i);
  if (!lines) CreatorUI::Hint(page, "screens.lines.none");
  const auto addLine = [this] {
    Edit(
        [](ScreenBlock& block) {
          std::vector<ScreenLine>& all = block.content.lines;
          // The first line becomes the title-like large one and those after it medium. This also
          // holds when the maker has removed all lines and begins again.
          all.push_back({.size = all.empty() ? ScreenLine::Large : ScreenLine::Medium});
        },
        true);
  };
  QueltButton& add = CreatorUI::Button(page, "screens.line.add", ButtonVariant::Secondary, "add", {this, addLine},
                                       ControlSize::Small, "screens.line.add.tip");
  Factory::FillWidth(add);
  // The limit is checked here, while the page is built, which is why adding and removing a line
  // both rebuild it.
  add.SetInteractable(lines < MostLines);
  AddWhoseValues(page);
}

// What belongs to a line stands close below its words, and the next line farther away.
void ScreenTab::AddLine(Node& page, size_t index) {
  const float sizesWidth = DeviceManager::IsMobile() ? 192 : 150;  // for fingers
  // A copy for laying out the card. The callbacks don't use it but find the line again by its
  // index, so they change the current block.
  const ScreenLine line = feature()->block().content.lines[index];
  Box& card = CreatorUI::Column(page, "Line", 8, {0, 0, 0, 14});
  Box& head = CreatorUI::Row(card, "Head", 6, 38);
  // The handler keeps the language of the moment when the field was made. Words typed in one
  // language are then not stored under another if the choice changes before they arrive.
  TranslationHint::Add(CreatorUI::Field(head, "screens.line.placeholder", line.text.In(language_),
                                        {this,
                                         [this, index, language = language_](const std::string& typed) {
                                           EditLine(
                                               index,
                                               [&](ScreenLine& now) {
                                                 // Trimmed first and cut afterwards, so that spaces
                                                 // in front don't use up the allowed length. The page
                                                 // isn't rebuilt, which would replace the field in
                                                 // use.
                                                 now.text.Set(language, Text::Cut(Text::Trim(typed), LineLength));
                                               },
                                               false);
                                         }}),
                       line.text, language_)
      .limit = LineLength;
  CreatorUI::IconButton(head, "Remove", "delete", "screens.line.remove.tip",
                        {this,
                         [this, index] {
                           Edit(
                               [&](ScreenBlock& block) {
                                 std::vector<ScreenLine>& all = block.content.lines;
                                 // Lines behind the removed one move up, so the indices held by
                                 // their buttons are out of date until the page is rebuilt.
                                 if (index < all.size()) all.erase(all.begin() + static_cast<ptrdiff_t>(index));
                               },
                               true);
                         }},
                        ControlSize::Small);
  for (size_t value = 0; value < line.values.size(); ++value) {
    QueltButton& button = CreatorUI::Button(
        card, "", ButtonVariant::Secondary, "close",
        {this, [this, index, value] { EditLine(index, [&](ScreenLine& now) { now.RemoveValue(value); }, true); }},
        ControlSize::Small, "screens.value.remove.tip");
    button.node().name = "Value";
    // Numbers start at 1 here: the value at index 0 is shown as {1}.
    button.label->SetTags(false).SetText("{" + std::to_string(value + 1) + "}  " +
                                         ScreenValues::Say(line.values[value]));
    button.label->SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
    Factory::FillWidth(button);
  }
  Box& foot = CreatorUI::Row(card, "Foot", 6, 38);
  const std::vector<std::string> sizes = KeyList("screens.size.", ScreenLine::Sizes),
                                 tips = KeyList("screens.size.", ScreenLine::Sizes, ".tip");
  const auto choices = CreatorUI::Choice(
      foot, "Size", KeysOf(sizes), CreatorLists::PlaceIn(ScreenLine::Sizes, line.size),
      {this,
       [this, index](int at) {
         // Needs no rebuild, as the size of a line changes nothing else on this page.
         EditLine(index, [&](ScreenLine& now) { now.size = ScreenLine::Sizes[static_cast<size_t>(at)]; }, false);
       }},
      {}, KeysOf(tips));
  // The choices share a parent, and that is what gets the width, not the single buttons.
  Factory::Size(*choices.front()->node().parent(), sizesWidth, -1, 0);
  CreatorUI::Spring(foot);
  // At the limit the button isn't made at all. Whatever a full line should still show in its foot
  // has to be added before this.
  if (line.values.size() >= MostValues) return;
  // Made without an action, which is attached below once the button exists, since the action needs
  // the button's own box to open the picker at.
  QueltButton& add = CreatorUI::Button(foot, "screens.value.add", ButtonVariant::Ghost, "add", {}, ControlSize::Small,
                                       "screens.value.add.tip");
  UI::QueltButtonGround::Set(add, UI::QueltButtonGround::Kind::Filter);  // the text above it comes first
  add.clicked.Listen(Action<>(this, [this, index, at = Ref<Box>(add.node().Get<Box>())] {
    // A rebuild may have removed the button, and with it the place where the picker would open.
    if (at) PickValue(*at, index);
  }));
}

void ScreenTab::PickValue(Box& at, size_t line) {
  std::vector<Picker::Group> groups;
  for (const ScreenValues::Offered& one : ScreenValues::Offer()) {
    // A group begins whenever the key differs from the one before. Offers of a group must stand
    // together: keys a, a, b, a would give three groups, with a twice.
    if (groups.empty() || groups.back().titleKey != one.groupKey) groups.push_back({one.groupKey, {}});
    groups.back().rows.push_back({.id = one.token, .name = one.words});
  }
  Picker::Open(at, {.groups = std::move(groups),
                    .pick = {this, [this, line](const std::string& token) {
                               // The line gets the value and its language, and the page is rebuilt
                               // so that the new value has its button.
                               EditLine(line, [&](ScreenLine& now) { now.AddValue(token, language_); }, true);
                             }}});
}

void ScreenTab::AddWhoseValues(Node& page) {
  FormRows::WordButtons(page, "screens.values", {ScreenBlock::Viewer, ScreenBlock::Room}, feature()->block().values,
                        Sets(&ScreenBlock::values));
  CreatorUI::Hint(page, "screens.values.hint");
}

// ---- pictures and films

void ScreenTab::AddPictures(Node& page) {
  FieldName(page, "screens.pictures");
  // A copy, so that the loop and the buttons made in it don't depend on the block while that may
  // change.
  const std::vector<std::string> links = feature()->block().content.pictures;
  if (links.empty()) CreatorUI::Hint(page, "screens.pictures.none");
  for (size_t i = 0; i < links.size(); ++i) {
    const auto remove = [this, i, link = links[i]] {
      Edit(
          [&](ScreenBlock& block) {
            std::vector<std::string>& all = block.content.pictures;
            // Both position and link must fit. With A, B and C, an outdated button for B finds C
            // at index 1 once A is gone, and removes nothing. The link alone wouldn't do, as the
            // same picture may be in the list twice.
            if (i < all.size() && all[i] == link) all.erase(all.begin() + static_cast<ptrdiff_t>(i));
          },
          true);
    };
    MediaRow::Add(page, links[i], ScreenContent::IsFilm(links[i]), static_cast<int>(i + 1),
                  "screens.pictures.remove.tip", {this, remove});
  }
  Box& row = CreatorUI::Row(page, "Add", 8);
  AddPictureButton(row, "IMG", "screens.pictures.add", "add_photo_alternate");
  AddPictureButton(row, "VID", "screens.films.add", "movie");
  const ScreenBlock& block = feature()->block();
  // With a single picture there is nothing to change to, so the choice of seconds is left out.
  if (links.size() > 1) {
    AddList(
        page, "screens.every", Every,
        [](float seconds) {
          return seconds > 0 ? QueltLoc::Get("screens.every.seconds", {NumberWords(seconds)})
                             : QueltLoc::Get("screens.every.never");
        },
        [](auto& now) -> auto& { return now.content.every; });
  }
  CreatorUI::SwitchRow(page, "screens.grow", "screens.grow.hint", block.grow,
                       {this, [this](bool on) { Edit([&](ScreenBlock& now) { now.grow = on; }); }});
}

void ScreenTab::AddPictureButton(Node& row, const char* type, const char* key, const char* icon) {
  const auto pick = [this, type] {
    CreatorMediaPicker::Pick(type, {feature(), [this, screen = feature()](const std::string& link, const std::string&) {
                                      // Picking takes a while, and the maker may have turned to
                                      // another screen meanwhile. The picture must not land on
                                      // that one, so the screen is compared with the one at the
                                      // start.
                                      if (screen != feature()) return;
                                      Edit([&](ScreenBlock& block) { block.content.pictures.push_back(link); }, true);
                                    }});
  };
  QueltButton& button = CreatorUI::Button(row, key, ButtonVariant::Secondary, icon, {this, pick}, ControlSize::Small,
                                          std::string(key) + ".tip");
  Factory::FillWidth(button);
  // Pictures and films count together towards the limit.
  button.SetInteractable(feature()->block().content.pictures.size() < MostPictures);
}

// ---- lists

void ScreenTab::AddRanking(Node& page) {
  // Ids of targets mean something within their source alone, so a new source brings its own first
  // target, or none if it has nothing to offer. The old target must not stay.
  const auto choose = [](ScreenContent& content, const ScreenLists::Source& source) {
    const std::vector<std::string> targets = source.targets();
    content.source = source.id;
    content.target = targets.empty() ? std::nullopt : std::optional(targets.front());
  };
  // A list that was never set up takes the first source while the page is being built. That has to
  // happen before the content is copied below, and it needs no rebuild, as the controls are made
  // from the result.
  if (feature()->block().content.source.value_or("").empty() && !ScreenLists::All->empty())
    Edit([&](ScreenBlock& block) { choose(block.content, ScreenLists::All->front()); });
  const ScreenContent content = feature()->block().content;

  // Both lists are filled in the same loop, so the index that the dropdown reports for a name is
  // also the index of its id.
  std::vector<std::string> ids, names;
  for (const ScreenLists::Source& source : *ScreenLists::All) {
    ids.push_back(source.id);
    names.push_back(QueltLoc::Get(source.nameKey));
  }
  const std::string id = content.source.value_or("");
  CreatorUI::Dropdown(
      CreatorUI::LabelledRow(page, "screens.list.source", InspectorTab::LabelWidth, "screens.list.source.tip"), names,
      CreatorLists::PlaceIn(ids, id), {this, [this, ids, choose](int at) {
                                         // Looked up again by id: a source that was registered
                                         // anew may sit at another position by now, or be gone.
                                         const ScreenLists::Source* source =
                                             ScreenLists::Get(ids[static_cast<size_t>(at)]);
                                         if (source)
                                           Edit([&](ScreenBlock& block) { choose(block.content, *source); }, true);
                                       }});

  const ScreenLists::Source* source = ScreenLists::Get(id);
  const std::vector<std::string> targets = source ? source->targets() : std::vector<std::string>();
  // Also the case for a source that is no longer registered; then there is just the hint, without
  // a way to the maker of such things.
  if (targets.empty()) {
    CreatorUI::Hint(page, "screens.list.noTargets");
    if (source) CreatorLinks::ToMaker(page, source->list);
  } else {
    std::vector<std::string> words;
    for (const std::string& target : targets) words.push_back(source->say(target));
    // The callback keeps the targets as they were listed, so that the index still fits the words
    // shown, even if zones or hunts have come or gone since.
    CreatorUI::Dropdown(
        CreatorUI::LabelledRow(page, "screens.list.which", InspectorTab::LabelWidth, "screens.list.which.tip"), words,
        CreatorLists::PlaceIn(targets, content.target.value_or(""), -1),
        {this, [this, targets](int at) {
           Edit([&](ScreenBlock& block) { block.content.target = targets[static_cast<size_t>(at)]; });
         }});
  }
  AddList(
      page, "screens.list.top", Tops, [](int top) { return QueltLoc::Get("screens.list.rows", {top}); },
      [](auto& now) -> auto& { return now.content.top; });
  TranslationHint::Add(CreatorUI::Field(page, "screens.list.title.placeholder", content.title.In(language_),
                                        {this,
                                         [this, language = language_](const std::string& typed) {
                                           Edit([&](ScreenBlock& block) {
                                             // Stored under the language that the field was made
                                             // for, like the lines, and shortened in the same way.
                                             block.content.title.Set(language,
                                                                     Text::Cut(Text::Trim(typed), TitleLength));
                                           });
                                         }}),
                       content.title, language_)
      .limit = TitleLength;
}

// ---- place and size

void ScreenTab::AddPlace(Node& page) {
  Factory::Divider(page);
  CreatorUI::Overline(page, "screens.pic.place");
  CreatorUI::Hint(page, "screens.pic.hint");
  std::vector<std::pair<Ref<Slider>, float>> bars;  // with where they rest
  // Makes one slider and notes the value it returns to. The setter gets the block that waits to be
  // saved, and the handler does nothing once the screen is gone.
  const auto add = [&](const char* key, float from, float to, float value, float home, auto set) {
    Slider& bar = CreatorUI::SliderRow(page, key, from, to, value, &UI::QueltNumbers::Percent,
                                       {this,
                                        [this, set](float now) {
                                          if (feature()) set(feature()->ChangeSoon(), now);
                                        }},
                                       InspectorTab::LabelWidth, std::string(key) + ".tip");
    bars.emplace_back(bar, home);
  };
  const ScreenBlock& block = feature()->block();
  // Shares and not metres: -0.5 to 0.5 reads as -50 to 50 percent.
  add("screens.pic.x", -0.5f, 0.5f, block.picX, 0, [](ScreenBlock& now, float value) { now.picX = value; });
  add("screens.pic.y", -0.5f, 0.5f, block.picY, 0, [](ScreenBlock& now, float value) { now.picY = value; });
  add("screens.pic.z", 0, 1, block.picZ, 0, [](ScreenBlock& now, float value) { now.picZ = value; });
  // The height stays as it was, and so does the width.
  add("screens.pic.w", 0.05f, 1.5f, block.Width(), 1, [](ScreenBlock& now, float value) {
    // Stored before picSize changes, so that Height() still gives the value from before the slide.
    // The other way round, the height could follow the width.
    now.picH = now.Height();
    now.picSize = value;
  });
  add("screens.pic.h", 0.05f, 1.5f, block.Height(), 1, [](ScreenBlock& now, float value) {
    // The same in reverse: the width is fixed first, then the height is set.
    now.picSize = now.Width();
    now.picH = value;
  });
  // Takes a copy of the bars, so it must be made after the last of them was added.
  const auto reset = [this, bars] {
    if (!feature()) return;
    ScreenBlock& now = feature()->ChangeSoon();  // what a slider did last may still wait there
    // These match the resting values given to the sliders above, where width and height rest at 1;
    // picH itself goes back to 0, not 1.
    now.picX = now.picY = now.picZ = now.picH = 0;
    now.picSize = 1;
    for (const auto& [bar, home] : bars) {
      if (!bar) continue;
      // Quietly, since a report from the width slider would run its setter and write a height into
      // picH again. The number beside the slider therefore has to be set on its own.
      bar->SetQuietly(home);
      CreatorUI::SayValue(*bar);
    }
  };
  Factory::FillWidth(CreatorUI::Button(page, "screens.pic.reset", ButtonVariant::Ghost, "restart_alt", {this, reset},
                                       ControlSize::Small, "screens.pic.reset.tip"));
}

}  // namespace Quelt::Creator
