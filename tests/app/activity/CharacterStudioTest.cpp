// Making a character: what one writes is kept, whatever happens on the way, and nothing else can become its body.
#include "app/activity/characters/studio/BodyPage.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/characters/studio/PhrasesPage.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/UnsavedWork.h"
#include "app/people/voice/QueltMicrophone.h"
#include "base/data/Files.h"
#include "content/people/PersonModel.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Application.h"
#include "engine/sound/Microphone.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltPopup;

namespace {

QueltCharacters::Store& Library() { return QueltCharacters::Library(); }

// Open() puts a character into the library and opens it in the studio. Tests then change it
// through the window or the document, and look into the library for what was kept. In between,
// `service` can be told to stay silent, to fail or to work, which is how they catch a save or an
// upload half way.
struct CharacterStudioTest : SignedIn {
  // Null until Open() or a test sets it. Closing the studio ends its use: whoever opens the
  // character again has to fetch the new one from the section.
  CharacterStudio* studio = nullptr;
  CharacterStudioTest() {
    QueltLibrary::Open("characters");
    // Tests look for their characters among one's own, so that list has to be read first.
    EXPECT_TRUE(Until([] { return Library().MineRead(); }));
  }
  // Whatever is passed in is named Ada. The character is created in the library first, so it has
  // an id before the studio opens.
  void Open(CharacterDef character = {}) {
    character.name = LocText("Ada");
    CharactersSection::Current().Open(*Wait(Library().Create(character)).document);
    studio = CharactersSection::Current().studio();
    stage->Run(0.6);
  }
  // The one variant is the place that the tests call "Hello#0". It has neither words nor a voice
  // yet.
  void OpenWithOnePhrase() {
    CharacterDef character;
    character.phrases.resize(1);
    character.phrases[0].id = "Hello";
    character.phrases[0].variants.resize(1);
    Open(character);
  }
  // Opens the tab before it asks for the page. The cast isn't checked, so tab and type have to be
  // changed together.
  PhrasesPage& Phrases() {
    studio->window().OpenTab(CharacterStudio::Phrases);
    stage->Run(0.2);
    return static_cast<PhrasesPage&>(*studio->page(CharacterStudio::Phrases));
  }
  // Reads what the library has, not what the studio shows. It needs an open studio for the id and
  // a character that is already among one's own.
  const CharacterDef& Kept() { return *Library().FindMine(id()); }
  // A place is the id of a phrase, "#" and the number of the variant from 0: "Goodbye#1" is the
  // second variant of "Goodbye".
  void Speak(const std::string& place) {  // and doesn't stop
    std::vector<float> tone(48000);
    // 48000 samples at 48000 a second last one second. With 0.04 radians a sample that is a hum of
    // about 306 Hz, at 0.3 of full strength.
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = std::sin(static_cast<float>(i) * 0.04f) * 0.3f;
    // Ten silent samples come before the microphone is chosen. The tone follows once the recording
    // runs, so none of it is lost.
    Microphones::Play("Desk", std::vector<float>(10), 48000);
    Quelt::UI::QueltMicrophone::Select("Desk", "Desk");
    studio->voices().ToggleRecording(place, "en");
    Microphones::Play("Desk", tone, 48000);
  }
  // Goes through the open studio, so tests that close it copy the id first.
  std::string id() const { return studio->character().id; }
  // Exchanges the name of a bone in the bytes of a model. Both names need the same length, as
  // "LeftUpLeg" and "LeftChair" have with nine letters each: a GLB states the lengths of its
  // parts, and these aren't written anew.
  static std::string Model(const char* name, std::string_view bone, std::string_view instead) {
    const std::vector<uint8_t> glb = PersonModel(PersonLook{}).Glb();
    std::string file(glb.begin(), glb.end());
    // The search goes on behind what was just put in. Otherwise replacing a name by itself would
    // never end.
    for (size_t at = 0; (at = file.find(bone, at)) != file.npos; at += bone.size())
      file.replace(at, bone.size(), instead);
    const std::string path = Files::Data() + "/" + name;
    Files::Write(path, file);
    return path;
  }
};

TEST_F(CharacterStudioTest, OneMakesSomebodyAndHearsThemSpeak) {
  stage->Click("characters.new");
  stage->Run(0.3);
  stage->Type("Nora");
  stage->Click("characters.new.create");
  ASSERT_TRUE(Until([] { return CharactersSection::Current().studio(); }));
  studio = CharactersSection::Current().studio();
  ASSERT_TRUE(Until([&] { return studio->stage().support().has_value(); })) << "a body stands there";
  Phrases();
  stage->Press(Key::LeftControl, Key::N);
  stage->Type("Good morning!");
  stage->Run(0.1);
  ASSERT_EQ(studio->character().phrases.size(), 1u);
  stage->Click("Variant0/Voice/Play");
  stage->Run(0.3);
  EXPECT_TRUE(stage->Has("Saying"));
  // The picture comes on its own some time after the words, so both are waited for in what the
  // library has.
  ASSERT_TRUE(Until([&] { return !Kept().phrases.empty() && !Kept().thumb.empty(); })) << "with a picture for its card";
  EXPECT_EQ(Kept().phrases[0].variants[0].text.Get(), "Good morning!");
  EXPECT_EQ(Kept().Name(), "Nora");
}

TEST_F(CharacterStudioTest, OnlyWhatACharacterDoesHasSettings) {
  Open();
  studio->window().OpenTab(CharacterStudio::Behaviour);
  stage->Run(0.2);
  // The same slider is asked before and after the click, so it has to follow the switch without
  // the page being opened again.
  const Slider& pause = *stage->Find("Strolls/characters.idle.pause").Below<Slider>();
  EXPECT_FALSE(pause.Usable());
  stage->Click("Idle/characters.idle.wander/Switch");
  EXPECT_TRUE(pause.Usable());
}

// A save is on its way when somebody writes the last words and leaves.
TEST_F(CharacterStudioTest, TheLastWordsAreKept) {
  Open();
  service.When("/Library/save", MoodyService::Silent);
  studio->document().Do([](CharacterDef& ada) { ada.role = LocText("Guide"); });
  // The service doesn't answer, so this save stays open while the next words are written. The task
  // is kept, not waited for: waiting would get nowhere.
  Task<bool> first = studio->document().Save();
  stage->Run(0.3);
  const std::string id = studio->character().id;
  studio->document().Do([](CharacterDef& ada) { ada.role = LocText("Director"); });
  studio->Close();
  service.When("/Library/save", MoodyService::Well);
  EXPECT_TRUE(Until([&] { return Library().SavingOf(id) == QueltCharacters::Store::State::Done; }));
  // Empties the library and reads it again from the service. Without that, the words could come
  // from memory and the test would prove nothing about the save.
  Library().Reset();
  Wait(Library().LoadMine(true));
  EXPECT_EQ(Library().FindMine(id)->role.Get(), "Director");
}

// What one has just written is still on its way when one opens it again and writes on: that makes no copy.
TEST_F(CharacterStudioTest, WhoOpensOneAgainAtOnceWritesOnInIt) {
  Open();
  const std::string id = this->id();
  // The first picture and its save have to be through. Otherwise the request counted below could
  // be theirs and not the one that closing sends.
  ASSERT_TRUE(
      Until([&] { return !Kept().thumb.empty() && Library().SavingOf(id) == QueltCharacters::Store::State::Done; }));
  service.When("/Library/save", MoodyService::Silent);
  studio->document().Do([](CharacterDef& ada) { ada.role = LocText("Guide"); });
  const std::string save = "/Library/save/characters/" + id;
  const int saves = service.Asked(save);
  studio->Close();
  // Opens the character again only when the save of "Guide" has been sent and hangs without an
  // answer.
  ASSERT_TRUE(Until([&] { return service.Asked(save) > saves; }));
  CharactersSection::OpenAny(id);
  studio = CharactersSection::Current().studio();
  studio->document().Do([](CharacterDef& ada) { ada.name = LocText("Ada Lovelace"); });
  service.When("/Library/save", MoodyService::Well);
  ASSERT_TRUE(Until([&] {
    return !studio->document().IsDirty() && Library().SavingOf(this->id()) == QueltCharacters::Store::State::Done;
  }));
  // A copy would have an id of its own. The next line shows that neither edit was lost: the role
  // is from before closing, the name from after.
  EXPECT_EQ(this->id(), id);
  EXPECT_EQ(Kept().Name() + ", " + Kept().role.Get(), "Ada Lovelace, Guide");
}

// A new one's first picture is still on its way when it is closed and opened again: that takes another one.
TEST_F(CharacterStudioTest, TwoPicturesAtOnceMakeNoCopy) {
  // Must come before Open(), because the first picture is taken and sent without being asked for.
  service.When("/libraries", MoodyService::Silent);
  const int before = service.Asked("/libraries");
  Open();
  const std::string id = this->id();
  ASSERT_TRUE(Until([&] { return studio->stage().support().has_value(); }));
  studio->Close();
  ASSERT_TRUE(Until([&] { return service.Asked("/libraries") > before; }));
  const int first = service.Asked("/libraries");
  CharactersSection::OpenAny(id);
  studio = CharactersSection::Current().studio();
  // A second request shows that both pictures are on their way at once. Without it the test could
  // pass with one.
  ASSERT_TRUE(Until([&] { return service.Asked("/libraries") > first; })) << before << " " << first;
  studio->document().Do([](CharacterDef& ada) { ada.role = LocText("Guide"); });
  service.When("/libraries", MoodyService::Well);
  ASSERT_TRUE(Until([&] {
    return !Kept().thumb.empty() && !studio->document().IsDirty() &&
           Library().SavingOf(this->id()) == QueltCharacters::Store::State::Done;
  }));
  // Gives a late copy two seconds to turn up before the characters are counted.
  stage->Run(2);
  EXPECT_EQ(this->id(), id);
  EXPECT_EQ(std::ranges::distance(Library().Mine()), 1);
  EXPECT_EQ(Kept().role.Get(), "Guide");
}

TEST_F(CharacterStudioTest, AChairIsNoBody) {
  CharacterDef character;
  character.body.source = CharacterBody::Upload;
  Open(character);
  auto& page = static_cast<BodyPage&>(*studio->page(CharacterStudio::Body));
  // The bone of the left thigh has another name here, which is enough for the model not to count
  // as a person.
  Wait(page.Upload(Model("chair.glb", "LeftUpLeg", "LeftChair")));
  EXPECT_EQ(studio->character().body.url, "");
  EXPECT_EQ(service.Last("/libraries").body.find("chair.glb"), std::string::npos) << "it was never sent";
  // The name is replaced by itself, so this model stays whole. The upload isn't waited for yet:
  // the role is changed while it is under way.
  Task<> upload = page.Upload(Model("person.glb", "LeftUpLeg", "LeftUpLeg"));
  studio->document().Do([](CharacterDef& ada) { ada.role = LocText("Guide"); });
  Wait(std::move(upload));
  // The model arrives after the role was changed and is a step of its own. One undo takes it back
  // and leaves "Guide", and one redo brings it back.
  studio->document().Undo();
  EXPECT_EQ(studio->character().role.Get(), "Guide") << "only the model is taken back";
  EXPECT_EQ(studio->character().body.url, "");
  studio->document().Redo();
  EXPECT_NE(studio->character().body.url, "");
  EXPECT_EQ(studio->character().body.fileName, "person.glb");
  EXPECT_TRUE(Until([&] { return studio->stage().support().has_value(); }));
}

TEST_F(CharacterStudioTest, AVoiceBelongsToItsPhraseThoughTheStudioHasClosed) {
  CharacterDef character;
  character.phrases.resize(2);
  character.phrases[0].id = "Hello";
  character.phrases[1].id = "Goodbye";
  // Two phrases with two variants each, and the voice goes to the last one. A voice that fell back
  // to the first phrase or variant would be noticed.
  for (CharacterPhrase& phrase : character.phrases) phrase.variants.resize(2);
  Open(character);
  Phrases().Select("Goodbye");
  Speak("Goodbye#1");
  EXPECT_FALSE(studio->document().CanUndo()) << "the place of the voice has to stay";
  const std::string id = studio->character().id;
  service.When("/libraries", MoodyService::Broken);
  // The recording still runs. Closing ends it, and the upload then fails, so the voice has to be
  // kept as unsaved work.
  studio->Close();
  ASSERT_TRUE(Until([] { return UnsavedWork::Count() == 1; })) << "what couldn't be uploaded is kept";
  service.When("/libraries", MoodyService::Well);
  VoiceHost::SendAgain().Forget();
  // The studio is gone by now, so the voice has to find its phrase through the library.
  ASSERT_TRUE(Until([&] { return VoiceHost::Has(&Library().FindMine(id)->phrases[1].variants[1], "en"); }));
  EXPECT_FALSE(VoiceHost::Has(&Library().FindMine(id)->phrases[1].variants[0], "en"));
}

// Their first upload still waits for an answer when they end the program.
TEST_F(CharacterStudioTest, NobodyEndsTheProgramBeforeAVoiceHasArrived) {
  OpenWithOnePhrase();
  Speak("Hello#0");
  const std::string id = studio->character().id;
  service.When("/libraries", MoodyService::Silent);
  studio->Close();
  Application::Now().AskToClose();
  ASSERT_TRUE(Until([] { return QueltPopup::IsOpen(); }, 60));
  stage->Run(0.5);
  stage->Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  // One has confirmed, but the service still says nothing. After 17 seconds the program must
  // neither be ending nor still be asking.
  stage->Run(17);
  EXPECT_FALSE(Application::Now().quitting || QueltPopup::IsOpen()) << "it couldn't be saved";
  service.When("/libraries", MoodyService::Well);
  EXPECT_TRUE(Until([&] { return VoiceHost::Has(&Library().FindMine(id)->phrases[0].variants[0], "en"); }));
  EXPECT_TRUE(Until([] { return UnsavedWork::Count() == 0; }));
}

// Somebody else has saved the same character first: the studio goes on with a copy, and the voice belongs there.
TEST_F(CharacterStudioTest, AVoiceGoesToTheCopyThatIsOpen) {
  OpenWithOnePhrase();
  const CharacterDef first = studio->character();
  CharacterDef theirs = first;
  theirs.role = LocText("Guide");
  // Saved past the studio, on the version that both started from. The studio doesn't know of it,
  // so its own next save is based on an old version.
  ASSERT_TRUE(Wait(QueltCreatorApi::Post("Library/save/characters/" + first.id,
                                         {{"baseVersion", first.version}, {"content", Record::ToTree(theirs)}}))
                  .ok);
  studio->document().Do([](CharacterDef& ada) { ada.role = LocText("Director"); });
  ASSERT_TRUE(Until([&] { return studio->character().id != first.id; }));
  Speak("Hello#0");
  studio->voices().StopRecording();
  // Takes null for "has no voice", since the library may not have the copy yet while the test
  // waits.
  const auto voiced = [](const CharacterDef* one) { return one && VoiceHost::Has(&one->phrases[0].variants[0], "en"); };
  EXPECT_TRUE(Until([&] { return voiced(&studio->character()) && voiced(Library().FindMine(id()).get()); }));
  EXPECT_FALSE(voiced(Library().FindMine(first.id).get()));
}

TEST_F(CharacterStudioTest, PhrasesAreWrittenOneAfterTheOtherWithTheKeys) {
  Open();
  Phrases();
  // Nothing is clicked between the two rounds, so the keys alone have to make a phrase and lead
  // the typing into it.
  for (const char* words : {"Good morning!", "Goodbye!"}) {
    stage->Press(Key::LeftControl, Key::N);
    stage->Run(0.1);
    stage->Type(words);
  }
  const auto& phrases = studio->character().phrases;
  ASSERT_EQ(phrases.size(), 2u);
  EXPECT_EQ(phrases[0].variants[0].text.Get("en"), "Good morning!");
  EXPECT_EQ(phrases[1].variants[0].text.Get("en"), "Goodbye!");
}

TEST_F(CharacterStudioTest, PhrasesHaveNamesOfTheirOwnAndCanComeBack) {
  Open();
  PhrasesPage& page = Phrases();
  page.Add();
  page.Add();
  // Refers to the list in the studio's character, so the same name shows it after deleting and
  // after the undo.
  const auto& phrases = studio->character().phrases;
  ASSERT_EQ(phrases.size(), 2u);
  EXPECT_NE(phrases[0].id, phrases[1].id);
  studio->document().Do([](CharacterDef& ada) {
    ada.phrases[0].variants[0].text.Set("en", "Hello");
    ada.phrases[0].variants[0].sound["en"] = "https://x/hello.wav";
  });
  // Only the first phrase lacks French. The second has no words in any language, so there is
  // nothing of it to translate.
  EXPECT_EQ(PhrasesPage::Missing(studio->character(), "fr"), std::vector<std::string>{phrases[0].id});
  page.Select(phrases[0].id);
  stage->Press(Key::Delete);
  stage->Run(0.3);
  // Deleting asks first, so the phrase is there until this is confirmed.
  stage->Click("ConfirmButton");
  ASSERT_TRUE(Until([&] { return phrases.size() == 1; }, 3));
  stage->Run(0.3);
  stage->Press(Key::LeftControl, Key::Z);
  ASSERT_EQ(phrases.size(), 2u);
  EXPECT_EQ(phrases[0].variants[0].sound.size(), 1u) << "with its voice";
}

}  // namespace
