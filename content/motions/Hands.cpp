/*
 * Turns named hand shapes and arm poses into muscle values. A hand shape is kept as a few numbers,
 * which FingersOf spreads over the twenty finger muscles and HoldHand adds to a Posing, scaled by
 * a share. ArmPoseNamed only looks up nine arm values and the hand shape that goes with them: the
 * caller adds the arm values itself and passes the shape on to HoldHand, as From in Jump.cpp does
 * with one strength for both. The tables do not change once built, so the only state that calls
 * can build up is in the Posing they add to.
 */
#include "content/motions/Hands.h"

#include <map>

// Looks up the row for the shape and unfolds its nine numbers into twenty: four for the thumb,
// then four for each finger from the index to the little one. The result is absolute; scaling and
// adding are left to HoldHand.
FingerValues FingersOf(HandShape hand) {
  struct Shape {
    HandShape hand;
    // thumbBend fills two muscles, the third and fourth of the hand, so both thumb joints bend
    // alike.
    float thumbUnderPalm, thumbSpread, thumbBend;
    // Higher values close the finger and negative ones stretch it: Fist has about 0.75 throughout,
    // Open about -0.24. One value serves all three bending muscles of a finger.
    std::array<float, 4> curl;  // from the index finger to the little one
    float fan;                  // how far they spread
  };
  using enum HandShape;
  // Every HandShape needs a row here, because the search below uses what it finds without checking
  // for the end. The order of the rows does not matter, as they are found by their first field.
  // Loose is all zeros, so holding it adds nothing to a pose.
  static constexpr Shape shapes[] = {{Loose, 0, 0, 0, {0, 0, 0, 0}, 0},
                                     {Soft, -0.1f, 0.25f, -0.1f, {-0.12f, -0.08f, -0.04f, 0.02f}, 0.1f},
                                     {Flat, -0.15f, 0.25f, -0.2f, {-0.22f, -0.25f, -0.27f, -0.27f}, -0.05f},
                                     {Open, -0.2f, 0.55f, -0.2f, {-0.24f, -0.24f, -0.24f, -0.22f}, 0.45f},
                                     {Thumb, -0.55f, 0.85f, -0.25f, {0.76f, 0.77f, 0.75f, 0.72f}, 0},
                                     {Point, 0.5f, -0.2f, 0.5f, {-0.2f, 0.62f, 0.68f, 0.68f}, 0},
                                     {Pinch, 0.45f, 0.05f, 0.25f, {0.3f, 0.16f, 0.08f, 0.04f}, 0.1f},
                                     {Curl, 0.1f, 0.1f, 0.2f, {0.28f, 0.34f, 0.38f, 0.4f}, 0},
                                     {Two, 0.5f, -0.2f, 0.55f, {-0.22f, -0.2f, 0.7f, 0.7f}, 0.5f},
                                     {Fist, 0.55f, -0.1f, 0.5f, {0.74f, 0.76f, 0.76f, 0.74f}, 0},
                                     {Grip, 0.45f, 0.2f, 0.2f, {0.4f, 0.42f, 0.44f, 0.46f}, 0}};
  const Shape& shape =
      *std::find_if(std::begin(shapes), std::end(shapes), [hand](auto& one) { return one.hand == hand; });
  // Sets entries 0 to 3, the thumb; the other sixteen start at zero and are all written by the
  // loop below.
  FingerValues fingers{shape.thumbUnderPalm, shape.thumbSpread, shape.thumbBend, shape.thumbBend};
  // How much of the shape's fan each finger takes. With Open, whose fan is 0.45, the spread
  // muscles get 0.45, 0.1125, 0.225 and 0.45 from the index finger to the little one.
  constexpr float fan[] = {1, 0.25f, 0.5f, 1};
  for (size_t i = 0; i < 4; ++i) {
    float curl = shape.curl[i];
    // Within a finger's four entries the second is the spread and the other three are bends. The
    // little finger, i = 3, bends at 16, 18 and 19 and spreads at 17, which fills the array
    // exactly.
    fingers[4 + i * 4] = fingers[6 + i * 4] = fingers[7 + i * 4] = curl;
    fingers[5 + i * 4] = shape.fan * fan[i];
  }
  return fingers;
}

// Adds the shape instead of setting it, so two calls on the same pose sum up, and a share of 0
// leaves the hand as it was. Half a Fist, with a share of 0.5, adds 0.37 to the first bend of the
// index finger. Side 0 is the left hand, anything else the right.
void HoldHand(Posing& pose, int side, HandShape hand, float share) {
  FingerValues fingers = FingersOf(hand);
  // The twenty muscles of a hand must lie together in the pose, in the order FingersOf gives them,
  // since one offset serves them all.
  size_t first = static_cast<size_t>(side ? MuscleAt::RightFingers : MuscleAt::LeftFingers);
  for (size_t i = 0; i < fingers.size(); ++i) pose.muscles[first + i] += fingers[i] * share;
}

// Finds a pose by its exact name. The table is built at the first call and lives until the program
// ends, so the returned reference may be kept. Its keys are views, which is sound because they
// point to string literals; a key made from a temporary string would dangle. The nine numbers go
// by position, so changing the order of ArmMuscle means changing each row.
const ArmPose& ArmPoseNamed(std::string_view name) {
  using enum HandShape;
  // Shoulder up and forward; arm up, forward and turned in; elbow bent; forearm turned in; hand bent and tilted.
  static const std::map<std::string_view, ArmPose> poses = {
      {"rest", {}},
      {"wave_in", {{0.25f, 0.10f, 0.34f, 0.21f, -0.73f, 0.71f, 0.30f, -0.30f, 0.02f}, Soft}},
      {"wave_out", {{0.25f, 0.10f, 0.29f, 0.07f, -0.84f, 0.55f, 0.01f, -0.34f, 0.07f}, Open}},
      {"raise", {{0.75f, 0.10f, 0.61f, 0.10f, -1.01f, 0.40f, 0.01f, -0.10f, -0.67f}, Flat}},
      {"chin", {{0.10f, 0.45f, 0.13f, 0.59f, -0.28f, 0.88f, -0.65f, -0.11f, 0.17f}, Curl}},
      {"fold", {{-0.05f, 0.30f, 0.01f, 0.29f, 0.33f, 0.57f, -0.64f, 0.14f, -0.45f}, Loose}},
      {"clap_open", {{0.05f, 0.30f, 0.11f, 0.22f, -0.14f, 0.68f, -0.27f, -0.36f, -0.01f}, Soft}},
      {"clap_shut", {{0.05f, 0.40f, 0.09f, 0.41f, -0.09f, 0.62f, -0.19f, -0.62f, -0.13f}, Flat}},
      {"thumb", {{0.05f, 0.30f, 0.10f, 0.27f, -0.27f, 0.56f, -0.38f, -0.12f, -0.26f}, Thumb}},
      {"point", {{0.10f, 0.50f, 0.26f, 0.55f, -0.56f, 0.33f, 0.05f, -0.01f, -0.23f}, Point}},
      {"heart", {{0.05f, 0.35f, 0.06f, -0.06f, 0.29f, 0.89f, -0.57f, 0.37f, -0.34f}, Flat}},
      {"explain", {{0, 0.15f, 0.06f, 0.06f, -0.11f, 0.51f, -1.02f, -0.08f, 0.20f}, Soft}},
      {"wide", {{0.10f, -0.15f, 0.11f, 0.04f, -0.39f, 0.44f, -1.03f, -0.22f, 0.47f}, Open}},
      {"offer", {{0.05f, 0.40f, 0.08f, 0.27f, -0.25f, 0.39f, -1.02f, -0.14f, 0.29f}, Soft}},
      {"beat", {{0, 0.25f, 0.07f, 0.19f, -0.08f, 0.57f, -0.40f, -0.33f, -0.17f}, Soft}},
      {"stop", {{0.10f, 0.35f, 0.16f, 0.33f, -0.34f, 0.57f, 0.69f, -0.74f, -0.45f}, Open}},
      {"shrug", {{0.85f, 0.10f, -0.15f, -0.08f, -0.36f, 0.53f, -0.97f, -0.29f, 0.85f}, Open}},
      {"pinch", {{0.05f, 0.30f, 0.07f, 0.22f, -0.16f, 0.64f, 0.01f, -0.13f, 0.02f}, Pinch}},
      {"count", {{0.05f, 0.25f, 0.12f, 0.24f, -0.28f, 0.75f, 0.37f, -0.58f, 0.24f}, Two}},
      {"sweep_in", {{0.05f, 0.45f, 0.04f, 0.25f, 0.11f, 0.54f, 0.59f, 0.02f, -0.23f}, Flat}},
      {"sweep_out", {{0.05f, 0, 0.10f, 0.06f, -0.33f, 0.40f, 0.62f, -0.09f, -0.27f}, Open}},
      {"thigh", {{0, 0.15f, 0.05f, 0.20f, 0.09f, 0.39f, 0.53f, -0.30f, -0.46f}, Loose}},
      {"thigh_far", {{0, 0.25f, 0.08f, 0.30f, -0.03f, 0.28f, 0.58f, -0.31f, -0.07f}, Loose}},
      {"desk_top", {{0.12f, 0.35f, 0.31f, 0.42f, -0.07f, 0.51f, 0.27f, -0.04f, 0.38f}, Flat}},
      {"desk_under", {{0.12f, 0.35f, 0.27f, 0.34f, 0.02f, 0.53f, 0.32f, -0.15f, 0.30f}, Flat}},
      {"air_up", {{0.30f, 0, 0.13f, -0.15f, -0.62f, 0.62f, 0.51f, 0.19f, -0.84f}, Open}},
      {"air_fall", {{0.45f, 0, 0.25f, -0.15f, -0.67f, 0.49f, 0.40f, 0.04f, -0.77f}, Open}},
      {"back", {{0, -0.30f, 0.23f, -0.48f, 0.71f, 0.38f, -0.52f, -0.20f, -0.23f}, Loose}},
      {"hip", {{0.05f, -0.15f, 0.28f, -0.21f, 0.82f, 0.58f, -0.25f, -0.49f, 0.72f}, Soft}},
      {"over", {{0.05f, 0.35f, 0.01f, 0.29f, 0.31f, 0.64f, -0.29f, 0.33f, 0.14f}, Soft}},
      {"under", {{0.05f, 0.3f, -0.04f, 0.14f, 0.44f, 0.53f, -0.22f, 0.32f, 0.18f}, Soft}},
      {"front", {{0, 0.3f, 0.06f, 0.12f, 0.47f, 0.32f, -0.33f, 0.32f, 0.04f}, Loose}},
      {"front_l", {{0, 0.3f, 0.02f, 0.06f, 0.54f, 0.26f, -0.28f, 0.21f, -0.08f}, Loose}},
      {"behind", {{0, -0.4f, 0.14f, -0.57f, 0.97f, 0.31f, 0.53f, -0.01f, 0.84f}, Loose}},
      {"behind_l", {{0, -0.4f, 0.03f, -0.52f, 0.93f, 0.14f, 0.66f, -0.15f, 0.68f}, Loose}},
      {"ear", {{0.3f, 0.2f, 0.49f, 0.11f, -0.97f, 0.83f, -0.97f, -0.51f, -0.31f}, Grip}},
      {"watch", {{0.05f, 0.3f, 0.08f, 0.31f, 0.16f, 0.57f, 0.23f, 0.23f, 0.59f}, Loose}},
      {"brow", {{0.25f, 0.4f, 0.48f, 0.37f, -0.66f, 0.61f, -1.04f, 0.34f, -0.56f}, Soft}},
      {"mouth", {{0.1f, 0.4f, 0.29f, 0.29f, -0.39f, 0.88f, -1.05f, 0.01f, -0.5f}, Soft}},
      {"eyes", {{0.15f, 0.4f, 0.34f, 0.44f, -0.56f, 0.63f, -1.03f, 0.27f, 0.2f}, Soft}},
      {"fist_up", {{0.7f, 0.1f, 0.58f, 0.02f, -0.96f, 0.45f, -0.39f, -0.2f, -0.32f}, Fist}},
      {"fist", {{0.1f, 0.25f, 0.08f, 0.03f, -0.14f, 0.77f, -0.12f, -0.27f, 0.7f}, Fist}},
      {"fist_low", {{0.15f, 0.1f, 0.05f, -0.27f, 0.31f, 0.25f, -0.49f, 0.01f, -0.73f}, Fist}},
      {"nape", {{0.5f, 0.1f, 0.5f, -0.25f, -1.15f, 0.69f, -0.87f, 0.14f, 0.87f}, Soft}},
      {"idea", {{0.15f, 0.25f, 0.21f, 0.18f, -0.54f, 0.88f, 0.2f, -0.33f, -0.34f}, Point}},
      {"press", {{0.05f, 0.35f, 0.11f, 0.02f, 0.12f, 0.59f, 0.46f, -0.24f, -0.7f}, Open}},
      {"hug", {{0.15f, 0.15f, 0.11f, 0.02f, -0.32f, 0.55f, -0.86f, -0.1f, -0.31f}, Open}},
      {"shoulder", {{0.25f, 0.5f, 0.22f, 0.38f, -0.39f, 0.53f, 0.48f, 0.3f, -0.62f}, Soft}},
      {"shake", {{0.05f, 0.5f, 0.04f, 0.4f, -0.26f, 0.18f, -0.26f, -0.22f, 0.69f}, Soft}},
      {"beckon", {{0.1f, 0.3f, 0.14f, 0.16f, -0.14f, 0.66f, -1, -0.29f, 0.52f}, Soft}},
      {"beckon_in", {{0.1f, 0.2f, 0.11f, 0.02f, -0.14f, 0.84f, -1.02f, 0.28f, 0.7f}, Curl}},
      {"tray", {{0.05f, 0.3f, 0.01f, 0.13f, 0.29f, 0.47f, -1.02f, 0.03f, -0.1f}, Soft}},
      {"tap", {{0.05f, 0.35f, 0.13f, 0.08f, 0.12f, 0.78f, 0.27f, 0.4f, -0.69f}, Point}},
      {"box", {{0.05f, 0.35f, 0.1f, -0.04f, 0.09f, 0.46f, -0.73f, -0.07f, 0.37f}, Flat}},
      {"board", {{0.3f, 0.5f, 0.39f, 0.49f, -0.64f, 0.52f, 0.31f, 0.21f, -0.66f}, Pinch}},
      {"tool_up", {{0.2f, 0.2f, 0.25f, 0.05f, -0.43f, 0.92f, -0.62f, -0.42f, -0.25f}, Grip}},
      {"tool", {{0.05f, 0.35f, 0.03f, 0.04f, 0.05f, 0.49f, -0.27f, -0.2f, 0.01f}, Grip}},
      {"hold", {{0.05f, 0.35f, -0.03f, 0.21f, 0.23f, 0.24f, 0.51f, -0.26f, 0.03f}, Grip}},
      {"keys", {{0.08f, 0.3f, 0.12f, 0.28f, -0.04f, 0.69f, 0.64f, 0.28f, -0.67f}, Curl}},
      {"keys_up", {{0.08f, 0.3f, 0.13f, 0.29f, -0.05f, 0.7f, 0.67f, 0.24f, -0.67f}, Soft}},
      {"pen", {{0.1f, 0.35f, 0.29f, 0.32f, 0.07f, 0.64f, -0.37f, -0.39f, -0.72f}, Pinch}},
      {"muse", {{0.15f, 0.4f, 0.23f, 0.58f, -0.27f, 0.87f, -0.91f, -0.14f, 0.72f}, Curl}},
      {"lap", {{0, 0.25f, 0.12f, 0.16f, 0.34f, 0.57f, 0.39f, -0.1f, -0.18f}, Loose}},
      {"show", {{0.15f, 0, 0.14f, -0.1f, -0.44f, 0.58f, -0.99f, -0.32f, 0.49f}, Open}},
      {"slump", {{-0.2f, 0.35f, 0.1f, -0.04f, 0.28f, 0.15f, 0.02f, 0.15f, -0.31f}, Loose}},
      {"down", {{0.05f, 0.6f, 0.32f, 0.52f, -0.27f, -0.04f, -0.71f, 0.14f, 0.23f}, Flat}},
      {"belly", {{0, 0.35f, 0.1f, 0.03f, 0.42f, 0.59f, -0.35f, 0.42f, 0.28f}, Soft}}};
  auto found = poses.find(name);
  // An unknown name is no error: it gives nine zeros and the Loose hand, which change nothing when
  // added to a pose. The "rest" row has to stay in the table, as at() throws when the key is
  // missing.
  return found != poses.end() ? found->second : poses.at("rest");
}
