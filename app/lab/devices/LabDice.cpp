/*
 * Turns a roll into faces, a seed and a start time, and derives the whole tumble from these. A
 * shared roll is asked for as a deed; Decide writes it into the lab's state, and OnLab reads it
 * back and hands it to Begin. A personal roll goes from Throw straight to Begin and never touches
 * that state. OnFrame then poses the dice by the lab's clock until Land shows the result, writes
 * the counter and raises the events. OnLab calls Build first, since Pose can only place dice that
 * exist.
 */
#include "app/lab/devices/LabDice.h"

#include "app/blocks/language/RoomRuns.h"
#include "app/lab/core/LabDeeds.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabResults.h"
#include "app/lab/core/LabState.h"
#include "app/lab/devices/LabDieShapes.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/NameRotationFixer.h"
#include "app/space/nodes/ElementText.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

using Creator::DiceRoller;
using Creator::QueltCreatorNet;

namespace {

constexpr const char *RollState = "roll", *RollDeed = "dice.roll";
constexpr float Apart = 1.45f;    // dice stand in a row; in sizes
constexpr float Rounder = 1.35f;  // a ball as wide as the cube would look much smaller; in sizes
constexpr int MostDice = 3;

// Falls back to `otherwise` both without a lab and when the text is no whole number.
int WholeOf(const LabObject* lab, const char* key, int otherwise) {
  return lab ? Numbers::ParseInt(lab->Text(key)).value_or(otherwise) : otherwise;
}

// The longest edge of what it shows, in the measure of the node above it.
float SizeOf(Node& model) {
  // Gathered in the model's own space first, then scaled once by its local scale. The lower limit
  // of 0.02 keeps an empty model from giving a size of zero, on which all distances here depend.
  Bounds all;
  const Matrix4 into = model.world().Inverse();
  for (const MeshRenderer* shown : model.AllBelow<MeshRenderer>()) {
    if (shown->mesh()) all.Add(shown->mesh()->bounds.Transformed(into * shown->node().world()));
  }
  const Vector3 size = all.size() * model.localScale();
  return std::max({size.x, size.y, size.z, 0.02f});
}

}  // namespace

void LabDice::Start() {
  LabDeeds::Add(RollDeed, &Decide, {.blocks = {"action_roll_dice"}, .preview = false});
  LabKinds::Run("dice", "roll", [](LabObject& lab) {
    if (auto* dice = lab.node().Get<LabDice>()) dice->RollByHand();
  });
  // Moves the start time inside a stored roll by the same amount as the lab's other times, or its
  // age would come out wrong.
  LabState::HasTimes(RollState, [](Json& roll, double by) {
    if (roll.is_object() && roll["t"].is_number()) roll["t"] = roll["t"].get<double>() + by;
  });
}

int LabDice::Sides() const { return WholeOf(lab_.Get(), "sides", 6); }
// A count of 7 gives 3, and 0 or a missing one gives 1, so there is at least one die.
int LabDice::Count() const { return std::clamp(WholeOf(lab_.Get(), "count", 1), 1, MostDice); }
bool LabDice::Personal() const { return lab_ && lab_->Text("mode") == "personal"; }

int32_t LabDice::Total() const {
  int32_t total = 0;
  for (const int face : thrown_->faces) total += face;
  return total;
}

// ---- rolling

Json LabDice::Throw(int32_t actor) const {
  // The keys must match those in Read: faces, seed, start on the lab's clock, and the actor who
  // rolled.
  Random& random = Random::Shared();
  Json faces = Json::array();
  for (int i = 0; i < Count(); ++i) faces.push_back(random.Whole(1, Sides() + 1));
  return {{"f", faces}, {"s", random.Below(std::numeric_limits<int32_t>::max())}, {"t", LabNet::Clock()}, {"a", actor}};
}

// Only writes the state; the tumble starts when OnLab sees the change. Without a known player the
// actor is 0.
Json LabDice::Decide(LabDeed& deed) {
  const auto* dice = deed.lab().node().Get<LabDice>();
  if (!dice) return nullptr;
  Json roll = dice->Throw(deed.by ? deed.by->actor : 0);
  deed.lab().SetState(RollState, roll);
  return roll;
}

void LabDice::Roll() {
  if (!lab_) return;
  if (Personal())
    RollByHand();
  else
    LabDeeds::AskByScript(*lab_, RollDeed);
}

void LabDice::RollByHand() {
  if (!lab_) return;
  // A shared roll is merely asked for here. Nothing moves until the decided roll comes back
  // through the state.
  if (!Personal()) return LabDeeds::Ask(*lab_, RollDeed);
  Thrown thrown = Read(Throw(0));
  // Throw was given actor 0, which says nothing about who rolled, so Read cannot find this out by
  // itself.
  thrown.mine = true;
  Begin(std::move(thrown));
  (*LabEvents::Used)(*lab_);
}

// Accepts incomplete data: a missing number becomes 0, a face that is no number becomes 1, and
// without a list of faces the single 1 of a new Thrown stays. The faces are therefore never empty,
// which Fits needs.
LabDice::Thrown LabDice::Read(const Json& roll) {
  Thrown thrown;
  const auto number = [&](const char* key) {
    const auto found = roll.find(key);
    return found != roll.end() && found->is_number() ? found->get<double>() : 0;
  };
  thrown.seed = Numbers::ToInt(number("s"));
  thrown.at = number("t");
  const RoomPlayer* me = QueltCreatorNet::Me();
  thrown.mine = me && Numbers::ToInt(number("a")) == me->actor;
  const auto faces = roll.find("f");
  if (faces == roll.end() || !faces->is_array() || faces->empty()) return thrown;
  thrown.faces.clear();
  for (const Json& face : *faces) thrown.faces.push_back(face.is_number() ? Numbers::ToInt(face.get<double>()) : 1);
  return thrown;
}

// Their sides and their number may have changed since.
bool LabDice::Fits(const Thrown& thrown) const {
  // The largest of an empty list is undefined, so the faces must not be empty. A 5 rolled with six
  // sides no longer fits once the dice have four.
  return thrown.faces.size() == static_cast<size_t>(Count()) && std::ranges::max(thrown.faces) <= Sides();
}

void LabDice::OnLab(LabObject& lab, const LabChange& change) {
  Build();
  if (change.Has("total") && !tumbles_) Show();  // as a sum, or one by one
  if (Personal()) return;
  const Json& roll = lab.State(RollState);
  Thrown thrown = roll.is_object() ? Read(roll) : Thrown();  // nothing rolled, or all was put back
  // A roll at rest that no longer suits the dice is dropped, while one still tumbling may finish.
  if (!tumbles_ && !Fits(thrown)) thrown = Thrown();
  // OnLab also runs for changes that have nothing to do with the roll. Comparing seed and time
  // keeps those from starting the same tumble again.
  if (!thrown.SameAs(*thrown_)) Begin(std::move(thrown));
}

// Latecomers find the dice as they lie.
void LabDice::Begin(Thrown thrown) {
  // Longer than the tumble of 1.3 seconds on purpose: a roll that arrives 1.5 seconds late still
  // counts as tumbling, so the next frame lands it and the events fire. One that is 3 seconds old
  // is just shown, without landing.
  constexpr double Late = 1.8;  // seconds
  thrown_ = std::move(thrown);
  tumbles_ = LabNet::Clock() - thrown_->at <= Late;
  Pose(tumbles_ ? 0 : 1);
  if (tumbles_)
    ShowSum();  // none yet
  else
    Show();
}

void LabDice::OnFrame() {
  if (!tumbles_) return;
  // Taken from the clock and not summed up over frames, so a slow device skips poses but lands on
  // time. After 0.65 seconds the share is 0.5.
  const auto share = static_cast<float>((LabNet::Clock() - thrown_->at) / Tumble);
  Pose(Clamp01(share));
  if (share >= 1) Land();
}

void LabDice::Land() {
  // Must come before Show, as ShowSum hides the sum while the dice tumble.
  tumbles_ = false;
  Show();
  // Every device sees them land. The one that decides writes the number down, or the next one if it is gone by then.
  if (counter_ && counter_->HasVariable() && !Personal()) {
    // The total is copied now, because the write may run later, when another roll has replaced
    // this one.
    const auto write = [this, total = Total()] {
      if (counter_) counter_->SetValuePhoton(total);
    };
    // The seed is part of the key, so each roll gets a write of its own.
    RoomRuns::Once("dice/" + lab_->Id() + "/" + std::to_string(thrown_->seed), {this, write});
  }
  if (thrown_->mine) LabResults::Record(lab_.Get(), "dice", {{"faces", thrown_->faces}, {"total", Total()}});
  Landed.Get()({*this, Total(), thrown_->mine});
  landed();
}

// ---- what one sees

void LabDice::OnCreate() {
  lab_ = node().Get<LabObject>();
  // In a new session, people find their own as nobody has rolled them.
  QueltCreatorNet::InRoomChanged->Listen(Action<bool>(this, [this](bool in) {
    if (!in && Personal()) Begin({});
  }));
  counter_ = node().Get<Creator::CounterVariable>();
  const auto* roller = node().Get<DiceRoller>();
  if (model_ || !roller || !roller->dice) return;
  model_ = roller->dice;
  modelAt_ = model_->localPosition();
  // Without a model, size_ keeps its 0.1 metres.
  size_ = SizeOf(*model_);
}

void LabDice::Build() {
  const int sides = Sides(), count = Count();
  // OnLab comes here on every change, so nothing is rebuilt unless the sides or the count differ.
  if (builtSides_ == sides && dice_.size() == static_cast<size_t>(count)) return;
  builtSides_ = sides;
  for (const Ref<Node>& die : dice_) {
    // The model is spared, since it is needed again when the dice return to six sides. It is only
    // switched off meanwhile.
    if (die && die != model_) DestroyNow(*die);
  }
  dice_.clear();
  if (model_) model_->SetActive(sides == 6);
  for (int i = 0; i < count; ++i) {
    if (sides != 6 || !model_)
      dice_.emplace_back(LabDieShapes::Build(sides, node(), size_ * Rounder));
    else
      dice_.emplace_back(i == 0 ? *model_ : model_->Copy(model_->parent()));
  }
  // From the outer edge of the first die to that of the last: three dice of 0.1 metres need 0.1 *
  // (1 + 1.45 * 2) = 0.39 metres.
  const float row = size_ * (1 + Apart * static_cast<float>(count - 1));
  node().Need<Collider>().SetBox({modelAt_.x, size_ / 2, modelAt_.z}, {row, size_, size_});
  if (!tumbles_ && !Fits(*thrown_)) thrown_ = Thrown();
  Pose(1);
  Show();
}

// The same roll gives the same pose on every device: all that is left to chance follows from its seed.
void LabDice::Pose(float share) {
  // The order of the draws is part of the result. Another draw in between would change the pose of
  // all that follows.
  Random random(static_cast<uint64_t>(thrown_->seed));
  // `left` falls from 1 to 0 and carries spin and sideways drift; `hop` is 0 at both ends. Halfway
  // they are 0.125 and 0.75, so a die is 0.675 sizes up.
  const float left = (1 - share) * (1 - share) * (1 - share), hop = std::sin(Pi * share) * (1 - 0.5f * share);
  const bool usesModel = builtSides_ == 6 && model_;
  const Vector3 home{modelAt_.x, usesModel ? modelAt_.y : size_ * Rounder / 2 * LabDieShapes::Rest(builtSides_),
                     modelAt_.z};
  for (size_t i = 0; i < dice_.size(); ++i) {
    float chance[7];
    // All seven are drawn even for a die that is gone, so that the dice after it keep their own
    // numbers.
    for (float& one : chance) one = random.Unit();
    if (!dice_[i]) continue;
    const int face = i < thrown_->faces.size() ? thrown_->faces[i] : 1;
    const float yaw = 360 * chance[0];
    const Vector3 axis{chance[1] - 0.5f, chance[2] - 0.5f, chance[3] - 0.5f};
    const Quaternion rest = usesModel ? Quaternion::Around(Up, yaw) * DiceRoller::FaceUp(face)
                                      : LabDieShapes::Showing(builtSides_, face, yaw),
                     spin = Quaternion::Around(axis, left * (2 + 2 * chance[4]) * 360);
    // Centres the row: three dice stand at -1, 0 and 1, two at -0.5 and 0.5.
    const float place = static_cast<float>(i) - static_cast<float>(dice_.size() - 1) / 2;
    const Vector3 drift{left * (chance[5] - 0.5f) * 0.6f, hop * 0.9f, left * (chance[6] - 0.5f) * 0.6f};
    dice_[i]->SetLocalPose(home + Right * (size_ * Apart * place) + drift * size_, spin * rest, dice_[i]->localScale());
  }
}

std::string LabDice::Words(const char* between) const {
  std::string words;
  for (const int face : thrown_->faces) words += (words.empty() ? "" : between) + std::to_string(face);
  return words;
}

void LabDice::Show() {
  if (counter_ && lab_) counter_->SetOwnWords(lab_->Bool("total") ? std::to_string(Total()) : Words(" "));
  ShowSum();
}

void LabDice::ShowSum() {
  constexpr float Letters = 0.9f;  // tenths of a metre, for dice of that size
  const bool shown = lab_ && lab_->Bool("total") && dice_.size() > 1 && thrown_->faces.size() > 1 && !tumbles_;
  // Built when first needed, and from then on only hidden or shown.
  if (shown && !sum_) {
    Node& holder = node().AddChild("Sum");
    holder.SetLocalPosition({modelAt_.x, 2 * size_, modelAt_.z});
    holder.Add<NameRotationFixer>();
    sum_ = ElementText::Build(holder);
    sum_->SetSize(Letters * size_ * 10);
    sum_->SetColor({0.98f, 0.8f, 0.35f, 1});
  }
  if (!sum_) return;
  if (shown) sum_->SetText(std::to_string(Total()));
  sum_->SetVisible(shown);
}

void LabDice::Readouts(std::vector<Reading>& into) {
  into.push_back({"lab.read.result", [this] {
                    const std::string total = std::to_string(Total());
                    // One die reads as "4", two as "3 + 5 = 8".
                    return thrown_->faces.size() < 2 ? total : Words(" + ") + " = " + total;
                  }});
}

}  // namespace Quelt::Interactables
