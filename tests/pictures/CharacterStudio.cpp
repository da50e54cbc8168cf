#include "app/activity/characters/studio/CharacterStudio.h"

#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/motions/files/MotionUpload.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/people/voice/QueltMicrophone.h"
#include "engine/sound/Microphone.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// The list of characters, and the studio with its four tabs. Somebody records a phrase.
PICTURE("character-studio") {
  Visitor mila;
  Picture::OnDevice(false);
  Microphones::Play("Desk", std::vector<float>(10), 48000);
  Quelt::UI::QueltMicrophone::Select("Desk", "Desk");
  for (const char* language : {"en", "fr"}) {
    const std::string end = std::string("-") + language;
    Picture::SetSize(language == std::string("en") ? Vector2{1920, 1080} : Vector2{1280, 720});
    Quelt::UI::QueltLoc::SetLanguage(language);
    QueltLibrary::Open("characters");
    mila.Until([] { return QueltCharacters::Library().MineRead(); }, 10);
    mila.Run(2);
    Picture::Save(mila.stage, "characters-library" + end);
    CharactersSection::Current().Open(QueltCharacters::Library().Mine().front());
    CharacterStudio& studio = *CharactersSection::Current().studio();
    mila.Until([&] { return studio.stage().support().has_value(); }, 20);
    mila.Run(2);
    for (const char* tab :
         {CharacterStudio::Body, CharacterStudio::Motions, CharacterStudio::Phrases, CharacterStudio::Behaviour}) {
      studio.window().OpenTab(tab);
      mila.Run(3);
      Picture::Save(mila.stage, std::string("character-") + tab + end);
    }
    studio.window().OpenTab(CharacterStudio::Phrases);
    studio.voices().ToggleRecording(studio.document().selected + "#0", language);
    for (int i = 0; i < 24; ++i) {
      std::vector<float> tone(4800);
      for (size_t at = 0; at < tone.size(); ++at)
        tone[at] =
            std::sin(static_cast<float>(at) * 0.05f) * (0.05f + 0.3f * std::abs(std::sin(static_cast<float>(i))));
      Microphones::Play("Desk", tone, 48000);
      mila.stage.Run(0.1);
    }
    Picture::Save(mila.stage, "character-recording" + end);
    studio.Close();
    mila.Run(6);  // until the news of its voice has gone: they are in this language
  }
  Picture::OnDevice(true);
  Picture::SetSize({2400, 1080});
  CharactersSection::Current().Open(QueltCharacters::Library().Mine().front());
  CharacterStudio& studio = *CharactersSection::Current().studio();
  mila.Until([&] { return studio.stage().support().has_value(); }, 20);
  for (const char* tab : {CharacterStudio::Body, CharacterStudio::Phrases}) {
    studio.window().OpenTab(tab);
    mila.Run(1);
    Picture::Save(mila.stage, std::string("character-phone-") + tab);
  }
  studio.Close();
}

// Motions that come from a file, with the part that is kept.
PICTURE("motion-upload") {
  Visitor mila;
  Picture::OnDevice(false);
  Picture::SetSize({1280, 720});
  for (const char* language : {"en", "fr"}) {
    Quelt::UI::QueltLoc::SetLanguage(language);
    QueltLibrary::Open("animations");
    mila.Run(1);
    auto& section = *static_cast<MotionsSection*>(QueltLibrary::Find("animations"));
    section.StartUpload();
    mila.Run(0.5);
    const Task<> read = section.upload()->Read(Fixture("../assets/catalogue/motions/curtain_call.fbx"));
    mila.Until([&] { return read.Done(); }, 20);
    mila.Run(3);
    Picture::Save(mila.stage, std::string("motion-upload-") + language);
    QueltLibrary::Close();
  }
}
