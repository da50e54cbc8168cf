/*
 * Builds the page where a character gets its model, role, height, name tag and face settings. The
 * controls start from the values of the open character and write back through the studio's
 * document, with Do for a finished step and Type for what is typed or slid. Sources, model and
 * face each have a column of their own, so that one can be refilled without the others. An upload
 * passes the size limit, the reading, the test for a person and the library before the body
 * changes, and it can still finish when the studio has closed.
 */
#include "app/activity/characters/studio/BodyPage.h"

#include "app/activity/characters/PersonPictures.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/HintApart.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/PanelCards.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr float BodyLabels = 170;  // as on the page of its behaviour
// The order here is the order of the buttons.
constexpr const char* Sources[] = {CharacterBody::Platform, CharacterBody::Nirk, CharacterBody::Upload,
                                   CharacterBody::Model};

bool IsOffered(std::string_view source) {
  return std::ranges::find(CharactersSection::Offered, source) != CharactersSection::Offered.end();
}

// Keeps sizes to whole centimetres: 1.7349 becomes 173.49, then 173, and is stored as 1.73.
float Hundredths(float value) { return std::nearbyint(value * 100) / 100; }

// All at once: one by one, they would draw the eye from one to the next.
Task<> ShowPortraits(std::vector<Ref<Image>> into) {
  // Fetched one after another in the order of All. BuildPresets adds one image per preset in that
  // same order, so portraits[i] belongs to into[i].
  std::vector<Own<Sprite>> portraits;
  for (const std::string_view preset : CharacterPresets::All)
    portraits.push_back(co_await PersonPictures::Of(CharacterPresets::UrlOf(preset)));
  for (size_t i = 0; i < into.size(); ++i) {
    // A picture may not have come, and an image may have gone while this waited, since every
    // BuildModel clears the grid. Such a card is skipped and the others still get theirs.
    if (!portraits[i] || !into[i]) continue;
    into[i]->SetSprite(portraits[i]).SetKeepsAspect(true);
    into[i]->SetColor({1, 1, 1, 1});
  }
}

// "+4", but "-30".
std::string Signed(float metres) {
  // The sign is taken after rounding: 0.6 gives "+60", while -0.004 rounds to 0 and gives "+0".
  const int centimetres = Numbers::RoundToInt(metres * 100);
  return (centimetres < 0 ? "" : "+") + std::to_string(centimetres);
}

}  // namespace

BodyPage::BodyPage(CharacterStudio& studio) : studio_(studio) {
  // The page has to exist first, because Rebuild refills it.
  page_ = studio.window().Page(CharacterStudio::PageWidth, CharacterStudio::Body);
  Rebuild();
}

void BodyPage::Build() {
  Box& look = SettingsGroup(*page_, "Appearance", "characters.body.title");
  // Each column must be there before its Build method runs, as those methods begin by clearing it.
  // The order of these calls is also the order on the page.
  sources_ = CreatorUI::Column(look, "Sources", 0);
  model_ = CreatorUI::Column(look, "Model", 8);
  BuildSources();
  BuildModel();
  Box& details = SettingsGroup(*page_, "Details", "characters.body.details");
  BuildRole(details);
  BuildSize(details);
  face_ = CreatorUI::Column(details, "Face", 10);
  BuildFace();
}

// ---- where its body comes from

void BodyPage::BuildSources() {
  CreatorUI::Clear(*sources_);
  std::vector<std::string> shown;
  int chosen = 0;
  for (const char* source : Sources) {
    // A source that isn't offered still shows if this character uses it, so that the page can tell
    // what is chosen. With two offered and a third in use there are three buttons.
    if (!IsOffered(source) && body().source != source) continue;
    // Taken before the source is added, so the size is the index that it is about to get.
    if (body().source == source) chosen = static_cast<int>(shown.size());
    shown.emplace_back(source);
  }
  std::vector<std::string> keys, tips;
  for (const std::string& source : shown) {
    keys.push_back("characters.source." + source + ".short");
    tips.emplace_back(IsOffered(source) ? "" : "characters.source.soon.tip");
  }
  // At least two columns: one source gets 2, three sources get 3. The handler keeps its own copy
  // of the shown list, because the index it receives counts only the buttons that were built.
  const auto buttons = CreatorUI::ChoiceGrid(
      *sources_, "Source", {keys.begin(), keys.end()}, chosen, static_cast<int>(std::max<size_t>(keys.size(), 2)),
      {this,
       [this, shown](int picked) {
         const std::string& source = shown[static_cast<size_t>(picked)];
         // Picking the source in use leaves the document alone.
         if (source == body().source || !IsOffered(source)) return;
         studio_->document().Do([&](CharacterDef& open) { open.body.source = source; });
         BuildModel();
       }},
      {tips.begin(), tips.end()});
  for (size_t i = 0; i < buttons.size(); ++i) buttons[i]->SetInteractable(IsOffered(shown[i]));
}

void BodyPage::BuildModel() {
  CreatorUI::Clear(*model_);
  // Every source except Upload gets the preset cards, so a character with any of those can move to
  // a preset from here.
  body().source == CharacterBody::Upload ? BuildUpload() : BuildPresets();
}

void BodyPage::BuildPresets() {
  constexpr float Side = 84, Around = 4;  // where the ground of the chosen one shows
  if (body().source == CharacterBody::Model) CreatorUI::Hint(*model_, "characters.source.model.hint");
  // A cell is 84 + 2 * 4 = 92 wide and 84 + 40 = 124 high, which leaves room for the name under
  // the picture.
  Box& grid = CreatorUI::Grid(*model_, "Presets", {Side + 2 * Around, Side + 40}, 6);
  grid.node().Get<GridLayout>()->SetPadding({-Around, 0, 0, 0});  // the faces begin where the page does
  std::vector<Ref<Image>> portraits;
  for (const std::string_view preset : CharacterPresets::All) {
    Box& card = CreatorUI::Card(grid, std::string(preset), ColorRole::Transparent, 12, Around, 4);
    card.node().Get<ColumnLayout>()->SetAlign(Align::UpperCenter).SetExpand(false, false);
    Image& room = Factory::Panel(card, "Room", ColorRole::SurfaceSunken, 10);
    // Neither the ground nor the portrait takes the pointer, so a click on them reaches the button
    // of the card.
    room.pointerTarget = false;
    LitStage::Paint(room, 10);
    Factory::Size(room, Side, Side);
    Image& portrait = Factory::Rect(room, "Portrait").node().Add<Image>();
    // Transparent until ShowPortraits has a sprite for it and raises alpha to 1. Without this an
    // empty white square would cover the lit ground.
    portrait.SetColor({1, 1, 1, 0});
    portrait.pointerTarget = false;
    Factory::Stretch(portrait.box());
    portraits.emplace_back(portrait);
    CreatorUI::Label(card, CharacterPresets::NameKey(preset), TextRole::Caption)
        .SetWrap(true)
        .SetAlign(AlignX::Center, AlignY::Middle);
    // The preset stays stored when another source is picked, since that changes only the source.
    // The name alone would therefore mark a card that isn't in use.
    const bool chosen = preset == body().preset && body().source == CharacterBody::Platform;
    if (chosen) ShowChosen(card);
    card.node().Add<::Button>().clicked.Listen(this, [this, picked = std::string(preset)] {
      if (picked == body().preset && body().source == CharacterBody::Platform) return;
      // Source and preset change in one step, so the document never holds the one without the
      // other.
      studio_->document().Do([&](CharacterDef& open) {
        open.body.source = CharacterBody::Platform;
        open.body.preset = picked;
      });
      // The source buttons need refilling too: the choice may have just moved to Platform, and a
      // source shown only because it was in use drops out.
      BuildSources();
      BuildModel();
    });
  }
  ShowPortraits(std::move(portraits)).Forget();
  HintApart(*model_, "characters.presets.more");
}

void BodyPage::BuildUpload() {
  Box& row = CreatorUI::Row(*model_, "Upload", 12, 44);
  CreatorUI::Button(row, "characters.body.upload", ButtonVariant::Secondary, "upload_file",
                    {this,
                     [this] {
                       UI::QueltFilePicker::ChooseFile(
                           {this, [this](const std::vector<std::string>& paths) { Upload(paths.front()).Forget(); }},
                           {}, {}, {".glb"});
                     }},
                    ControlSize::Medium, "characters.body.upload.tip")
      .SetInteractable(!uploading_);
  // For bodies without a stored file name, the name comes from the link: "a/bear.glb?x=1" gives
  // "bear.glb?x=1", then "bear.glb". Without a slash or a question mark that step keeps the whole
  // text.
  const std::string last = body().url.substr(body().url.rfind('/') + 1);
  const std::string name = body().fileName.empty() ? last.substr(0, last.find('?')) : body().fileName;
  // Uploading is asked first, or the name of the old body would stand here as if it were the file
  // on its way.
  Label& file = CreatorUI::Words(row,
                                 uploading_           ? QueltLoc::Get("characters.body.uploading")
                                 : body().url.empty() ? QueltLoc::Get("characters.body.none")
                                                      : name,
                                 TextRole::BodySmall, ColorRole::TextSecondary);
  file.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(file, -1, 24, 1).SetMinWidth(0);
  CreatorUI::Hint(*model_, "characters.body.upload.hint");
}

Task<> BodyPage::Upload(std::string path) {
  // Held apart from the page, because the studio may close during the waits below. It is tested
  // again before the change is made.
  const Ref<CharacterStudio> studio = studio_;
  const uint64_t size = Files::Size(path);
  if (uploading_) co_return;
  // The limit is 30 * 1,048,576 = 31,457,280 bytes, and a file of exactly that size passes. An
  // empty one is refused here too.
  if (size == 0 || size > LargestFile) co_return QueltToasts::ShowKey("characters.body.tooBig", ToastKind::Error);
  // Set after the checks that return early and before the first wait, so a refused file can't
  // leave the button disabled and a second upload can't start in between.
  uploading_ = true;
  BuildModel();
  // Keeps the character's data, with the id that Change needs once the studio is gone.
  const CharacterStudio::Shared open = studio->document().shared();
  const std::string name = path.substr(path.rfind('/') + 1);
  // Read on a worker, with a copy of the path. A failed read turns into an empty string and goes
  // through the test for a person like any other content.
  const std::string file = (co_await Workers::Run([path] { return Files::Read(path, LargestFile); })).value_or("");
  // Stays null on success; link and number are filled only then.
  const char* problem = nullptr;
  std::string link;
  int number = 0;
  if (!co_await QueltAvatarLoader::IsPerson(file)) {
    problem = "characters.body.notHuman";
  } else {
    const QueltLibraryFiles::Stored stored = co_await QueltLibraryFiles::Store(
        {.name = name, .bytes = file, .type = "DATA", .mime = "model/gltf-binary", .folder = "quelt/characters"});
    if (stored) {
      link = TextOf(*stored, "fichier");
      number = IntOf(*stored, "id");
      // The loader gets the bytes under the new link before the body changes to it.
      QueltAvatarLoader::Keep(link, file);
    } else {
      Log::Warning("[BodyPage] Body upload failed: " + stored.why);
      problem = "characters.body.uploadFailed";
    }
  }
  // Success and failure meet here, so the button works again after both.
  uploading_ = false;
  if (problem) {
    QueltToasts::ShowKey(problem, ToastKind::Error);
  } else {
    // Captured by value. The source isn't touched: whoever moved on to a preset during the upload
    // keeps it, and the file shows once Upload is picked.
    const auto put = [=](CharacterDef& character) {
      character.body.url = link;
      character.body.fileId = number;
      character.body.fileName = name;
    };
    if (studio)
      studio->document().Do(put);  // a change of its own: taking back an earlier one doesn't take the model along
    else
      co_await CharacterStudio::Change(nullptr, open, put);
  }
  if (!Ended() && model_) BuildModel();
}

// ---- what it does, and how large it is

void BodyPage::BuildRole(Node& group) {
  // Fixed when the row is built, so that the text shown and the text changed are of the same
  // language.
  const std::string language = QueltLoc::Language();
  CreatorUI::Field(CreatorUI::LabelledRow(group, "characters.role", BodyLabels, "characters.role.tip"),
                   "characters.role.placeholder", studio_->character().role.In(language),
                   {this, [this, language](const std::string& typed) {
                      studio_->document().Type("role",
                                               [&](CharacterDef& open) { open.role.Set(language, Text::Trim(typed)); });
                    }});
}

void BodyPage::BuildSize(Node& group) {
  // One key serves as label, as typing key and, with ".tip", as tip. The pointer to the member
  // says which field is read at the start and written later.
  const auto slider = [&](const char* key, float least, float most, float CharacterBody::* field, CreatorUI::Say say) {
    CreatorUI::SliderRow(group, key, least, most, body().*field, std::move(say),
                         {this,
                          [this, key, field](float value) {
                            studio_->document().Type(key,
                                                     [&](CharacterDef& open) { open.body.*field = Hundredths(value); });
                          }},
                         BodyLabels, std::string(key) + ".tip");
  };
  slider("characters.size", 1, 2.2f, &CharacterBody::heightM,
         [](float size) { return QueltLoc::Get("characters.size.value", {UI::QueltNumbers::Say(size, "0.00")}); });
  CreatorUI::SwitchRow(
      group, "characters.nameTag", "characters.nameTag.hint", body().nameTag,
      {this, [this](bool on) { studio_->document().Do([&](CharacterDef& open) { open.body.nameTag = on; }); }});
  slider("characters.tagLift", -0.3f, 0.6f, &CharacterBody::tagLift,
         [](float lift) { return QueltLoc::Get("characters.tagLift.value", {Signed(lift)}); });
}

void BodyPage::BuildFace() {
  CreatorUI::Clear(*face_);
  // Empty until a body stands. OnBody runs this method again at that moment, which replaces the
  // neutral hints.
  const auto& support = studio_->stage().support();
  const auto turn = [&](const std::string& key, bool CharacterBody::* field, bool supported) {
    // Without a body the key ends in ".hint"; after that it tells whether this model has what the
    // switch needs. The switch can be turned in each case.
    const char* hint = !support ? ".hint" : supported ? ".supported" : ".unsupported";
    CreatorUI::SwitchRow(
        *face_, key, key + hint, body().*field,
        {this, [this, field](bool on) { studio_->document().Do([&](CharacterDef& open) { open.body.*field = on; }); }});
  };
  turn("characters.mouth", &CharacterBody::mouth, support && support->Mouth());
  turn("characters.eyes", &CharacterBody::eyes, support && support->blinks);
}

}  // namespace Quelt::Creator
