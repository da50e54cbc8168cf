/*
 * Photographs the ready-made effects one by one and joins them into one strip for a golden sky and
 * one for the night. Each sky has a stage of its own, and the effects are added and removed in
 * turn under the same camera.
 */
#include "app/Start.h"
#include "app/space/effects/ReadyEffects.h"
#include "app/space/surroundings/QueltAtmosphere.h"
#include "app/space/surroundings/QueltGround.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"

// Fire, rain, confetti and the others, by day and by night.
PICTURE("effects") {
  for (const char* sky : {"golden", "night"}) {
    Stage stage(StartQuelt);
    Screen::Set({480, 360});
    QueltGround& ground = stage.Add("EmptyScene").Add<QueltGround>();
    const SceneLookBlock look{.sky = sky, .ground = "grass"};
    ground.Apply(look);
    QueltAtmosphere::Apply(look);
    Camera& camera = stage.Add("Camera").Add<Camera>();
    while (!ground.skin()->material() || ground.skin()->material()->name != "Open ground grass") stage.Run(0.1);
    std::vector<Pixels> pictures;
    for (const ReadyEffects::Effect& effect : ReadyEffects::All()) {
      Node& shown = stage.Add(std::string(effect.name));
      effect.build(shown);
      // The screen is 4 to 3, so 0.75 turns a width into the height it needs. An effect 2 high and
      // 4 wide gives 3, which puts the camera 1.1 up and 4.5 back.
      const float wide = std::max(effect.height, effect.width * 0.75f);
      camera.node().SetLocalPosition({0, effect.height * 0.55f, -wide * 1.1f - effect.width * 0.3f});
      stage.Run(1.2);
      pictures.push_back(Frames::Picture());
      // Removed at once, so that it isn't in the next effect's picture.
      DestroyNow(shown);
    }
    Picture::SaveStrip(std::string("effects-") + sky + ".png", pictures, 4);
  }
}
