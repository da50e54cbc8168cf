#include "tests/pictures/PutPeople.h"

#include "app/people/avatars/QueltBlobShadow.h"
#include "content/motions/OnFeet.h"
#include "content/people/FaceExpression.h"
#include "content/people/PersonBody.h"
#include "tests/support/engine/Stage.h"

namespace {

// Where the hips go of somebody who sits there: on the seat next to them, or on the floor.
Vector3 SeatAt(const std::vector<FurnishedSpace::Thing>& furniture, Vector3 place) {
  constexpr float Near = 0.3f;  // metres aside
  for (const FurnishedSpace::Thing& thing : furniture) {
    for (const Vector3 seat : thing.seats) {
      if (std::hypot(seat.x - place.x, seat.z - place.z) < Near) return seat;
    }
  }
  return place;
}

}  // namespace

void PutPeople(Stage& stage, const FurnishedSpace& space, const std::vector<FurnishedSpace::Place>& places,
               uint32_t number) {
  const std::vector<FurnishedSpace::Thing> furniture = space.Furniture();
  for (const FurnishedSpace::Place& place : places) {
    bool sits = place.what == "sit";
    PersonBody body{PersonModel(number ? PersonLook::Number(number) : PersonLook{})};
    ++number;
    Node& person = stage.Add("Person");
    person.SetLocalPose(place.position, Quaternion::Around(Up, place.heading), One);
    Node& root = body.Stand(person);
    Animator& animator = *root.Get<Animator>();
    Own<BodyMotion> motion = MotionNamed(sits ? "seated" : place.what);
    if (!motion) motion = MotionNamed("idle");
    float time = place.what == "wave"             ? motion->length * 0.4f
                 : place.what.starts_with("talk") ? 0.95f
                                                  : static_cast<float>(number) * 1.3f;
    PoseHandler(animator.body(), root).Write(motion->At({time, 0, *animator.body(), animator, {}}, nullptr));
    FaceExpression::GoWith(root, place.what);
    constexpr float Rug = 0.02f;  // metres; under a roof they would seem to float without a shade
    QueltBlobShadow::Lay(stage.Add("Shade"), place.position + Up * Rug);
    if (!sits) continue;  // who sits down steps back to the seat; these sit already
    const Vector3 up = SeatAt(furniture, place.position) - animator.Bone(HumanBone::Hips)->position();
    person.SetLocalPosition(place.position + Vector3{up.x, std::max(up.y, 0.0f), up.z});
  }
  for (int i = 0; i < 6; ++i) stage.Frame(0.1);  // until their faces show it
}
