/*
 * Builds the node trees that films, sounds and documents need before their content arrives: a
 * screen or a blank page, the components that drive it, and world-space buttons where it can be
 * played. Buttons are discs on a plate of their own, laid out in units and scaled to metres. The
 * order of the steps counts where a component is handed another one or looks for it, as the film
 * does with its sound source and the document board with its page.
 */
#include "app/space/media/MediaTemplates.h"

#include "app/interface/kit/QueltSprites.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/NameRotationFixer.h"
#include "app/people/pointing/GrowsToRead.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/media/FilmScreen.h"
#include "app/space/media/QueltMediaButtonSkin.h"
#include "app/space/media/QueltPdfBoard.h"
#include "app/space/media/QueltVideoGrow.h"
#include "app/space/media/VideoSynchronizer.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"

using namespace Quelt::UI;

namespace {

// A button of 64 units is 64 * 0.002 = 0.128 m wide.
constexpr float Unit = 0.002f, ButtonSize = 64;  // metres; units

Button& AddButton(Node& row, std::string name) {
  Node& node = row.AddChild(std::move(name));
  node.Need<Box>().SetSize({ButtonSize, ButtonSize});
  Image& disc = node.Add<Image>();
  disc.SetSprite(QueltSprites::Circle(static_cast<int>(ButtonSize)));
  return node.Add<Button>([&](Button& button) { button.target = disc; });
}

// A plate of their own that takes clicks and rays.
Node& AddPlate(Node& root) {
  Node& plate = root.AddChild("Controls");
  plate.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
  // Room for three buttons side by side and two above each other: 192 by 128 units, or 0.384 by
  // 0.256 m.
  plate.Need<Box>().SetSize({3 * ButtonSize, 2 * ButtonSize});
  plate.SetLocalScale(One * Unit);
  for (HitTester* tester :
       {static_cast<HitTester*>(&plate.Add<PointerTester>()), static_cast<HitTester*>(&plate.Add<RayTester>())}) {
    tester->fromBehind = true;
  }
  return plate;
}

// Below a picture.
void GrowBelow(Node& plate) {
  // A 64-unit button in the middle of the 128-unit plate reaches from 32 to 96, and 96 / 128 =
  // 0.75.
  plate.Need<Box>().SetPivot({0.5f, 0.75f});  // the buttons' upper edge: they grow away from the picture
  plate.Add<GrowsToRead>([](GrowsToRead& grows) {
    constexpr float Sign = 0.35f;  // of a button: what has to be as high as letters
    // 0.35 * 64 * 0.002 = 0.0448 m, in metres like the other sizes given here, not in units.
    grows.letters = Sign * ButtonSize * Unit;
    grows.own = Unit;
    grows.most = DeviceManager::IsMobile() ? 6 : 2.2f;
    grows.pressed = ButtonSize * Unit;
  });
}

// Buttons to listen and to stop.
Node& AddButtons(Node& root) {
  Node& plate = AddPlate(root);
  AddButton(plate, "Listen");
  AddButton(plate, "Stop");
  return plate;
}

}  // namespace

void MediaTemplates::BuildFilm(Node& root) {
  Node& controls = AddButtons(root);
  GrowBelow(controls);
  Node& screen = root.AddChild("Screen");
  // The sound source comes first because the film is told to sound through it.
  SoundSource& voice = screen.Add<SoundSource>();
  screen.Add<FilmPlayer>([&](FilmPlayer& film) {
    film.sound = FilmPlayer::Sound::Source;
    film.source = voice;
  });
  screen.Add<FilmScreen>([&](FilmScreen& made) { made.below = controls; });
  root.Add<AudioAndVideoPlayer>([](AudioAndVideoPlayer& made) { made.isNetworked = false; });
  root.Add<VideoSynchronizer>();
  root.Add<QueltVideoGrow>();
}

Node& MediaTemplates::AddFilmButtons(Node& root, AudioAndVideoPlayer& player) {
  // Pause and Stop sit 44.8 units left and right of Listen, which leaves 25.6 units between their
  // two discs.
  constexpr float Aside = 0.7f * ButtonSize;
  Node& plate = AddPlate(root);
  const auto add = [&](const char* name, float aside) {
    Button& button = AddButton(plate, name);
    button.node().Need<Box>().SetAnchoredPosition({aside, 0});
    QueltMediaButtonSkin::Dress(button, name);
    return Ref<Button>(button);
  };
  player.startBtn = add("Listen", 0);
  player.pauseBtn = add("Pause", -Aside);
  player.stopBtn = add("Stop", Aside);
  GrowBelow(plate);
  return plate;
}

void MediaTemplates::BuildSound(Node& root) {
  root.Add<SoundSource>();
  AddButtons(root);
  root.Add<NameRotationFixer>();
  root.Add<AudioAndVideoPlayer>([](AudioAndVideoPlayer& made) {
    made.player = AudioAndVideoPlayer::audio;
    made.isNetworked = false;
  });
}

void MediaTemplates::BuildDocument(Node& root) {
  constexpr int Width = 21, Height = 30;
  constexpr float PerMetre = 25;  // pixels
  // 21 by 30 pixels at 25 to the metre make a sheet of 0.84 by 1.2 m. The board takes the longer
  // side, 1.2 m, as the measure for the pages that replace it, so changing these numbers changes
  // the size of documents.
  Pixels blank(Width, Height);
  // 255 in each channel, alpha too, makes an opaque white sheet.
  std::ranges::fill(blank.rgba, 255);
  root.AddChild("Page").Add<SpriteRenderer>().SetSprite(Make<Sprite>(Make<Texture>(blank), SpriteBorders{}, PerMetre));
  root.Add<ViewImageOnClick>();
  // Added last: in OnCreate the board looks for the page's renderer and for ViewImageOnClick on
  // these nodes.
  root.Add<QueltPdfBoard>();
}
