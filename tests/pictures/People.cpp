/*
 * Stands people on an empty stage in chosen poses, looks and clothes and saves each arrangement as
 * a picture, to compare them by eye. Most pictures build a PeopleStudio, place bodies in it, write
 * a pose into each, aim the camera and save. Poses are computed for a given moment and written
 * directly, so the same picture comes out however fast the program runs. Things that depend on the
 * pose, such as stools and clothes, come after it. The portraits are different: they start the
 * whole app and use its interface.
 */
#include "app/Start.h"
#include "app/activity/characters/CharacterDef.h"
#include "app/activity/characters/PersonPictures.h"
#include "app/activity/players/PlayersSetup.h"
#include "app/activity/roles/DrawnPieces.h"
#include "app/activity/roles/QueltOutfit.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/lab/core/LabWearOutfit.h"
#include "content/motions/BodyPlans.h"
#include "content/motions/Gait.h"
#include "content/motions/OnFeet.h"
#include "content/people/PersonBody.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

namespace {

// The order of the members matters: the camera's node is added to the stage, and the camera to
// that node, while the studio is being made. Screen size and ambient light are global, so a new
// studio sets them for everything.
struct PeopleStudio {
  Stage stage;
  Node& eye = stage.Add("Camera");
  Camera& camera = eye.Add<Camera>([](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = Color::Hex(0xCFDEE6);
    made.fieldOfView = 22;
  });

  explicit PeopleStudio(Vector2 size) {
    Screen::Set(size);
    Environment::Now().ambient = Harmonics::Even({0.62f, 0.62f, 0.64f});
    Environment::Now().ambient.Add({0, -1, 0}, {0.06f, 0.03f, 0.01f});
    Node& floor = stage.Add("Floor");
    floor.SetLocalScale({10, 1, 10});
    floor.Add<MeshRenderer>([](MeshRenderer& renderer) {
      auto material = Make<Material>(Shader::Lit());
      material->Set("_BaseColor", Color::Hex(0xD5E0E6));
      material->Set("_Smoothness", 0);
      renderer.SetMesh(Mesh::Ground());
      renderer.SetMaterial(material);
    });
    Node& sun = stage.Add("Sun");
    // Shines downwards and towards positive z. The cameras stand at negative z, so the light comes
    // from their side and falls on people's fronts.
    sun.SetLocalRotation(Quaternion::Looking({-1, -1.9f, 1.5f}));
    sun.Add<Light>([](Light& light) {
      light.kind = Light::Kind::Sun;
      light.color = Color::Hex(0xFFF1DC);
      light.shadows = true;
    });
  }
  void Look(Vector3 from, Vector3 at) { eye.SetLocalPose(from, Quaternion::Looking(at - from), One); }
  void Save(const std::string& name) {
    // A frame without time: it draws the scene but does not move it on, so the poses stay as they
    // were written.
    stage.Frame(0);
    Picture::Shoot(name);
  }
  // People look towards the camera, which is behind them in the world's axes.
  Node& Place(const PersonBody& body, Vector3 at, float turned = 0) {
    // Returns the inner node, which carries the animator. Place and direction sit on its parent,
    // so whoever wants to turn the person later must turn the parent.
    Node& root = body.Stand(stage.Add("Person"));
    root.parent()->SetLocalPose(at, Quaternion::Around(Up, 180 + turned), One);
    return root;
  }
  // Under the hips of somebody who sits.
  void Stool(Node& root) {
    // Reads where the hips are now, so the person must have its pose already. With hips 0.5 above
    // the feet, the stool is 0.36 high: its middle lies 0.18 up, and the same 0.18 is the scale of
    // a cylinder that reaches one unit up and down.
    const Vector3 hips = root.Get<Animator>()->Bone(HumanBone::Hips)->position(), feet = root.position();
    const float high = 0.72f * (hips.y - feet.y);
    Node& stool = stage.Add("Stool");
    stool.SetLocalPose({hips.x, feet.y + high / 2, hips.z}, {}, {0.38f, high / 2, 0.38f});
    stool.Add<MeshRenderer>([](MeshRenderer& drawn) {
      drawn.SetMesh(Mesh::Cylinder());
      drawn.SetMaterial(Material::Of("Standard/Lit"));
    });
  }
  void Pose(Node& root, const HumanPose& pose) { PoseHandler(root.Get<Animator>()->body(), root).Write(pose); }
  void Pose(Node& root, std::string_view motion, float time) {
    // Works out the motion for this very body at one moment and writes the result as a plain pose.
    // The animator does not play anything.
    Own<BodyMotion> played = MotionNamed(motion);
    Animator& animator = *root.Get<Animator>();
    Pose(root, played->At({time, 0, *animator.body(), animator, {}}, nullptr));
  }
};

}  // namespace

PICTURE("people-crowd") {
  PeopleStudio studio({1600, 760});
  for (uint32_t i = 0; i < 20; ++i) {
    PersonBody body{PersonModel(PersonLook::Number(i))};
    // Two rows of ten, the back one half a place aside so that it shows through the gaps. Number
    // 13 is in row 1 with x = 3 - 4.5 + 0.5 - 0.25 = -1.25, stands at about -1.29 after the wider
    // spacing and is turned by 5 degrees.
    float row = static_cast<float>(i / 10), x = static_cast<float>(i % 10) - 4.5f + 0.5f * row - 0.25f;
    Node& person = studio.Place(body, {x * (0.9f + 0.13f * row), 0, row * 1.7f}, -x * 4);
    // Everybody is 1.7 further into the motion than the one before, or they would all stand alike.
    studio.Pose(person, "idle", static_cast<float>(i) * 1.7f);
  }
  studio.Look({0, 2.6f, -12.5f}, {0, 0.95f, 0.5f});
  studio.camera.fieldOfView = 20;
  studio.Save("people-crowd.png");
}

PICTURE("people-sides") {
  PeopleStudio studio({1600, 700});
  PersonBody body{PersonModel(PersonLook{})};
  for (int i = 0; i < 8; ++i) {
    // Steps of 45 degrees from 0 to 315 make a full circle. One body is stood eight times.
    Node& person = studio.Place(body, {(static_cast<float>(i) - 3.5f) * 1.0f, 0, 0}, static_cast<float>(i) * 45);
    studio.Pose(person, "idle", 0);
  }
  studio.Look({0, 1.5f, -9.5f}, {0, 0.9f, 0});
  studio.Save("people-sides.png");
}

// The expressions, on three different heads.
PICTURE("people-faces") {
  PeopleStudio studio({2000, 660});
  // The studio's own camera would draw over the faces. Each face gets a camera of its own below.
  studio.camera.SetEnabled(false);
  studio.stage.Find("Floor").SetActive(false);
  // With their strength; below 0 they do the opposite.
  using Shapes = std::vector<std::pair<const char*, float>>;
  // The first one is empty and shows the face at rest, to compare the others with.
  const Shapes shapes[] = {{},
                           {{"eyeBlink", 100}},
                           {{"mouthSmile", 100}},
                           {{"jawOpen", 100}},
                           {{"browInnerUp", 100}},
                           {{"mouthFunnel", 100}},
                           {{"eyeWideLeft", 100}, {"eyeWideRight", 100}},
                           {{"browInnerUp", -70}, {"eyeWideLeft", -60}, {"eyeWideRight", -60}, {"mouthFrown", 80}},
                           {{"browInnerUp", 100}, {"mouthFrown", 100}},
                           {{"browInnerUp", 20}, {"eyeWideLeft", 60}, {"eyeWideRight", -60}, {"mouthLeft", 100}}};
  constexpr int Count = std::size(shapes);
  for (uint32_t row = 0; row < 3; ++row) {
    PersonLook look = row ? PersonLook::Number(row == 1 ? 19 : 12) : PersonLook{};
    PersonBody body{PersonModel(look)};
    // Rows are 50 apart in depth, while the cameras see no further than 20, so none of them
    // catches the heads of another row.
    const float far = 50 * static_cast<float>(row);
    Vector3 head;
    for (int i = 0; i < Count; ++i) {
      Node& person = studio.Place(body, {static_cast<float>(i) - 2, 0, far}, row == 1 ? 30 : 5);
      studio.Pose(person, "idle", 0);
      for (auto [shape, strength] : shapes[i]) person.Child("Face")->Get<SkinnedRenderer>()->SetWeight(shape, strength);
      // Taken after the pose, because people differ in height and the camera is set by the head.
      head = person.Get<Animator>()->Bone(HumanBone::Head)->position();
      studio.stage.Add("Camera").Add<Camera>([&](Camera& camera) {
        camera.clear = Camera::Clear::Color;
        camera.background = Color::Hex(0xCFDEE6);
        // From 2.6 away, 13 degrees cover about 0.6 of height. The neighbours stand 1 aside and
        // stay out of the picture.
        camera.fieldOfView = 13;
        camera.far = 20;
        // The window is cut into ten columns and three rows, counted from the bottom, hence the 1
        // minus. The face with i = 3 in row 1 begins at 0.3 and 1/3.
        camera.viewport = {static_cast<float>(i) / Count, 1 - static_cast<float>(row + 1) / 3, 1.0f / Count, 1 / 3.0f};
        camera.node().SetLocalPose({static_cast<float>(i) - 2, head.y + 0.12f, far - 2.6f}, {}, One);
      });
    }
  }
  studio.Save("people-faces.png");
}

// Those who come with the program, as cards and lists show them.
PICTURE("people-portraits") {
  using namespace Quelt::Creator;
  Stage stage(StartQuelt);
  Picture::SetSize({1280, 720});
  *FaceDisc::FaceOf = [](const std::string& preset, FaceDisc::Looks) -> FaceDisc::Picture {
    // Hands back a function that is called later, so it keeps its own copy of the look.
    return [look = CharacterPresets::UrlOf(preset)] { return PersonPictures::FaceOf(look); };
  };
  Node& canvas = CreatorUI::Canvas("Portraits").node();
  float top = 10;
  for (const float size : {28.0f, 48.0f, 96.0f, 180.0f}) {
    Box& row = CreatorUI::Row(canvas, "Row", 8, size);
    // Hangs from the upper left corner, where y goes up, so the distance from the top is negative.
    // The four sizes begin at 10, 50, 110 and 218, and the moods follow at 410.
    row.SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({10, -top}).SetSize({1500, size});
    for (const std::string_view preset : CharacterPresets::All) FaceDisc::Add(row, size).Show(std::string(preset));
    top += size + 12;
  }
  for (const auto mood : {FaceExpression::Happy, FaceExpression::Annoyed, FaceExpression::Thinking, FaceExpression::Sad,
                          FaceExpression::Surprised}) {
    constexpr float Size = 64;
    Box& row = CreatorUI::Row(canvas, "Mood", 8, Size);
    row.SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({10, -top}).SetSize({1500, Size});
    for (const std::string_view preset : CharacterPresets::All)
      FaceDisc::Add(row, Size).Show(
          [look = CharacterPresets::UrlOf(preset), mood] { return PersonPictures::FaceOf(look, mood); });
    top += Size + 8;
  }
  // The discs got functions and no finished pictures, so the stage runs for a while before it is
  // saved.
  stage.Run(20);
  Picture::Save(stage, "people-portraits");
}

// Every motion as a strip: eight moments, side by side.
PICTURE("people-motions") {
  std::vector<std::string> names = MotionNames();
  constexpr size_t RowsEach = 6;
  // A new studio for every six motions, so nobody from the last picture is left in it. The files
  // count from 1: motions 6 to 11 are in picture 2.
  for (size_t first = 0; first < names.size(); first += RowsEach) {
    PeopleStudio studio({1600, 1500});
    PersonBody body{PersonModel(PersonLook{})};
    studio.stage.Find("Floor").SetActive(false);
    for (size_t row = 0; row < RowsEach && first + row < names.size(); ++row) {
      const std::string& name = names[first + row];
      Own<BodyMotion> motion = MotionNamed(name);
      // Seen from the side where that shows more: repeating motions except two, and of those that
      // play once only the three named here.
      bool side = motion->repeats ? name != "idle" && name != "school_table"
                                  : name == "land" || name == "sit_down" || name == "stand_up";
      for (int i = 0; i < 8; ++i) {
        // A repeating motion ends where it begins, so its end is left out: a length of 2 gives 0,
        // 0.25 up to 1.75. One that plays once is shown in the middle of each eighth, from 0.125
        // to 1.875.
        float time =
            motion->length * (motion->repeats ? static_cast<float>(i) / 8 : (static_cast<float>(i) + 0.5f) / 8);
        Node& person =
            studio.Place(body, {(static_cast<float>(i) - 3.5f) * 1.45f, 5.2f - 2.05f * static_cast<float>(row), 0},
                         side ? -70 : -15);
        studio.Pose(person, name, time);
      }
    }
    // Far away with a narrow angle, so rows and columns are hardly distorted. The view is about
    // 12.4 high, from -5.15 to 7.25, and the sixth row has its feet at -5.05. More rows or wider
    // steps need another angle.
    studio.Look({0, 1.05f, -60}, {0, 1.05f, 0});
    studio.camera.fieldOfView = 11.8f;
    studio.Save("people-motions-" + std::to_string(first / RowsEach + 1) + ".png");
  }
}

// Six people, every other one in a skirt, in what people do most, from three sides.
PICTURE("people-six") {
  std::vector<PersonLook> people;
  // Goes through the numbers and takes the next look that fits the free place: without a skirt for
  // places 0, 2 and 4, with one for 1, 3 and 5. The loop ends only once six are found, so it
  // relies on both kinds turning up.
  for (uint32_t number = 0; people.size() < 6; ++number) {
    const PersonLook look = PersonLook::Number(number);
    if (look.skirt == (people.size() % 2 == 1)) people.push_back(look);
  }
  const std::pair<const char*, float> rows[]{{"idle", 0},   {"walk", 0.2f}, {"run", 0.1f},
                                             {"seated", 0}, {"wave", 1},    {"point", 1}};
  const std::pair<const char*, float> sides[]{{"front", -20}, {"side", -90}, {"behind", 150}};
  for (const auto& [name, turned] : sides) {
    PeopleStudio studio({1500, 1900});
    studio.stage.Find("Floor").SetActive(false);
    float x = -3.1f;
    for (const PersonLook& look : people) {
      const PersonBody body{PersonModel(look)};
      float y = 5;
      for (const auto& [motion, time] : rows) {
        Node& person = studio.Place(body, {x, y, 0}, turned);
        studio.Pose(person, motion, time);
        if (std::string_view(motion) == "seated") studio.Stool(person);
        y -= 2.05f;
      }
      x += 1.25f;
    }
    studio.Look({0, 0.75f, -60}, {0, 0.75f, 0});
    studio.camera.fieldOfView = 11.9f;
    studio.Save("people-six-" + std::string(name) + ".png");
  }
}

// Setting off, stopping and turning, as a player does it: from left to right, a tenth of a second between two moments.
PICTURE("people-going") {
  struct Way {
    float speed, turn;         // metres and degrees a second
    float begins, ends, from;  // seconds; the first one that is shown
  };
  // An end at 9 lies beyond the moments shown, so those rows only set off. The ones that end at 2
  // are shown from 1.95 and stop. Turning at 260 degrees a second takes 0.35 seconds for about a
  // quarter turn and 0.69 for about half a turn.
  constexpr Way ways[] = {{1.4f, 0, 0.5f, 9, 0.45f}, {1.4f, 0, 0.5f, 2, 1.95f},    {3, 0, 0.5f, 9, 0.45f},
                          {3, 0, 0.5f, 2, 1.95f},    {0, 260, 0.5f, 0.85f, 0.45f}, {0, 260, 0.5f, 1.19f, 0.45f}};
  PeopleStudio studio({1600, 1500});
  studio.stage.Find("Floor").SetActive(false);
  PersonBody body{PersonModel(PersonLook{})};
  for (size_t row = 0; row < std::size(ways); ++row) {
    const Way& way = ways[row];
    Node& walker = studio.stage.Add("Walker");
    // One walker plays the way through, and its pose is copied to a new person at each moment
    // shown.
    Animator& animator = *body.Stand(walker).Get<Animator>();
    animator.SetPlan(BodyPlans::Player());
    float heading = way.turn ? 200.0f : 110.0f;
    int shown = 0;
    // Starts at 0 even where the first moment is much later, since the animator's state grows out
    // of the frames before. It ends with the tenth person.
    for (int frame = 0; shown < 10; ++frame) {
      float time = static_cast<float>(frame) / 60;
      bool goes = time > way.begins && time <= way.ends;
      if (goes) heading += way.turn / 60;
      Quaternion turned = Quaternion::Around(Up, heading);
      walker.SetLocalPose(walker.localPosition() + turned * Forward * (goes ? way.speed / 60 : 0), turned, One);
      animator.SetFloat("MoveSpeed", goes ? way.speed : 0);
      animator.Evaluate(1 / 60.0f);
      // Takes the first frame that is not before the next moment: with a start at 0.45 and three
      // shown, that is 0.75 or frame 45.
      if (time < way.from + 0.1f * static_cast<float>(shown)) continue;
      HumanPose pose;
      PoseHandler(animator.body(), walker).Read(pose);
      Node& person =
          studio.Place(body, {(static_cast<float>(shown) - 4.5f) * 1.2f, 5.2f - 2.05f * static_cast<float>(row), 0});
      // Replaces the direction from Place with the walker's own, so that turning shows. The place
      // stays that of the column.
      person.parent()->SetLocalRotation(turned);
      studio.Pose(person, pose);
      ++shown;
    }
    // Otherwise the walker would be in the picture among its copies.
    DestroyNow(walker);
  }
  studio.Look({0, 1.05f, -60}, {0, 1.05f, 0});
  studio.camera.fieldOfView = 11.8f;
  studio.Save("people-going.png");
}

// Every way of walking, in eight moments from the side.
PICTURE("people-styles") {
  PeopleStudio studio({1600, 1900});
  studio.stage.Find("Floor").SetActive(false);
  PersonBody body{PersonModel(PersonLook{})};
  size_t row = 0;
  for (const GaitStyle& style : GaitStyle::All()) {
    const float speed = style.name == "jog" ? 3.0f : style.name == "run" ? 5.0f : 1.35f;
    for (int i = 0; i < 8; ++i) {
      Node& person =
          studio.Place(body, {(static_cast<float>(i) - 3.5f) * 1.45f, 8.2f - 2.05f * static_cast<float>(row), 0}, -80);
      const Own<Humanoid>& human = person.Get<Animator>()->body();
      // The step depends on the size of the body, so it is made for each person. Eighths from 0 to
      // 7/8 cover one round without showing its beginning twice.
      studio.Pose(person, Gait(speed, human->size, style).At(static_cast<float>(i) / 8).Finish(*human));
    }
    ++row;
  }
  studio.Look({0, 1.05f, -60}, {0, 1.05f, 0});
  // The view reaches from about -8.1 to 10.2. The eighth row has its feet at -6.15, so a longer
  // list of styles needs a wider angle.
  studio.camera.fieldOfView = 17.4f;
  studio.Save("people-styles.png");
}

// What roles wear, on people of all sizes: standing, walking and sitting, from the front and from the side.
PICTURE("people-outfits") {
  using namespace Quelt::Creator;
  PeopleStudio studio({2000, 1700});
  // The pieces must be known before a role that names them is put on.
  DrawnPieces::Register();
  studio.stage.Find("Floor").SetActive(false);
  const std::vector<std::string> roles[]{{"cap", "lanyard"},   {"hardhat", "toolbelt"}, {"headset", "glasses"},
                                         {"goggles", "apron"}, {"chefhat", "apron"},    {"helmet", "backpack"},
                                         {"stethoscope"},      {"crown", "scarf"},      {"hivis", "badge"},
                                         {"vest", "blazer"}};
  const struct {
    const char* motion;
    float time, turned;
  } rows[]{{"idle", 0, 0}, {"idle", 0, -90}, {"walk", 0.2f, -60}, {"seated", 0, -60}, {"stroll", 0.5f, 150}};
  // Owns the outfits until the last picture is saved. Kept inside the loop, they would be gone
  // before the first one.
  std::vector<Own<WornOutfit>> worn;
  for (uint32_t column = 0; column < std::size(roles); ++column) {
    PersonLook look = PersonLook::Number(column + 3);
    if (column == 4) look.build = 1;
    PersonBody body{PersonModel(look)};
    RoleDef role;
    // Starts again at the first colour when there are more roles than colours.
    role.color = std::string(CreatorUI::Palette[column % std::size(CreatorUI::Palette)]);
    role.outfit.accessories = roles[column];
    for (size_t row = 0; row < std::size(rows); ++row) {
      const auto& [motion, time, turned] = rows[row];
      Node& person =
          studio.Place(body, {static_cast<float>(column) * 1.1f - 5, 4.4f - 2.2f * static_cast<float>(row), 0}, turned);
      studio.Pose(person, motion, time);
      worn.push_back(Make<WornOutfit>());
      worn.back()->Wear(role, nullptr, person, person.Get<Animator>());
    }
  }
  // One frame with time after everybody is dressed, since the frame in Save has none.
  studio.stage.Frame(0.1);
  studio.camera.fieldOfView = 28;
  studio.Look({0, 0.9f, -23}, {0, 0.9f, 0});
  studio.Save("people-outfits.png");
  // Closer to the same people: about 4.4 high around y 5.5, which holds the top row, and wide
  // enough for the first five columns, from x -5 to -0.6. The last picture looks at the bottom row
  // in the same way.
  studio.camera.fieldOfView = 14;
  studio.Look({-2.7f, 5.5f, -18}, {-2.7f, 5.5f, 0});
  studio.Save("people-outfits-near.png");
  studio.Look({-2.7f, -3.2f, -18}, {-2.7f, -3.2f, 0});
  studio.Save("people-outfits-behind.png");
}

// Coat, goggles and gloves of the laboratory, from all sides.
PICTURE("lab-wear") {
  using namespace Quelt::Interactables;
  PeopleStudio studio({1600, 900});
  Quelt::Creator::DrawnPieces::Register();
  const struct {
    const char *wears, *motion;
    float time, turned;
  } people[]{{"cg", "idle", 0, 0},
             {"cgv", "idle", 0, -60},
             {"cgv", "walk", 0.2f, -90},
             {"cv", "seated", 0, -40},
             {"cg", "stroll", 0.5f, 170}};
  float x = -2.2f;
  for (uint32_t number = 0; const auto& [wears, motion, time, turned] : people) {
    // The number goes up right here, so the line below already counts from 1: the 4 there means
    // the fourth person, who sits and has look 5.
    PersonLook look = PersonLook::Number(number++ + 2);
    if (number == 4) look.build = 1;
    // The body is gone after this line, while the person it stood up stays on the stage.
    Node& person = studio.Place(PersonBody{PersonModel(look)}, {x, 0, 0}, turned);
    studio.Pose(person, motion, time);
    LabWearOutfit::PutOn(wears, person, *person.Get<Animator>());
    if (std::string_view(motion) == "seated") studio.Stool(person);
    x += 1.1f;
  }
  studio.stage.Frame(0.1);
  studio.Look({0, 1.2f, -9}, {0, 0.95f, 0});
  studio.Save("lab-wear.png");
}
