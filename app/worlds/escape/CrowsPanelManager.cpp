/*
 * Shows the crow riddle: crows turn, words come out of the wall, and after the last crow the
 * letters fly and the snakes leave. Using a crow only reports its number to the LevelManager, and
 * Follow then moves everything to fit the state it is given. Crows, words and signs are matched by
 * their index, so their order in the plan matters.
 */
#include "app/worlds/escape/CrowsPanelManager.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/nodes/ElementText.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"
#include "base/AlongGround.h"
#include "engine/animation/Tween.h"
#include "engine/physics/Collider.h"

void CrowsPanelManager::OnCreate() {
  for (Node* crow : WorldPlan::Pieces("crow")) crows_.emplace_back(WorldPlan::Moved(*crow));
  for (Node* snake : WorldPlan::Pieces("snake")) {
    snakes_.emplace_back(WorldPlan::Moved(*snake));
    DestroyNow(*snake->Get<Collider>());  // nobody stumbles over one
  }
  for (size_t i = 0; i < crows_.size(); ++i) {
    // The plan numbers the words from 1, while crows are reported from 0. One word is added per
    // crow, so both lists share an index.
    AddWord(std::to_string(i + 1));
    AddCrow(static_cast<int>(i));
  }
  for (const char* letter : {"gold letter R", "gold letter A"})
    letters_.emplace_back(WorldPlan::Moved(WorldPlan::Piece(letter)));
  LevelManager::Instance->Looks.Listen(this, &CrowsPanelManager::Follow);
}

// Its board, with the word as the person here reads it.
void CrowsPanelManager::AddWord(const std::string& number) {
  Node& board = WorldPlan::Piece("word " + number);
  words_.emplace_back(WorldPlan::Moved(board));
  Node& front = board.AddChild("Front");
  front.SetLocalPose(Forward * 0.035f, Quaternion::Around(Up, 180), One);  // words are read from behind their node
  ElementText& words = ElementText::Build(front);
  words.SetSize(1.2f);
  words.SetColor(Color::Hex(0x36415A));
  Quelt::UI::LocalizedText::Say(words.label.Get(), "escape.word." + number);
}

void CrowsPanelManager::AddCrow(int number) {
  crows_[static_cast<size_t>(number)]->node().Add<QueltInteractable>([&](QueltInteractable& use) {
    use.SetPrompt("escape.turn", "rotate_right");
    use.height = 0.7f;
    use.available = {this, [number](bool& may) {
                       const EscapeState& game = LevelManager::Instance->Game();
                       // Each crow has one bit, and the shift is done before the mask. With
                       // crowsRight at 5, crows 0 and 2 are finished and crow 1 can still be
                       // turned.
                       may = may && game.Level() >= Levels::level1 && !(game.crowsRight & 1 << number);
                     }};
    use.Interacted.Listen(this, [number] { LevelManager::Instance->Say("crow", number); });
  });
}

std::vector<int> CrowsPanelManager::Ways() const {
  const std::vector<FurnishedSpace::Place> signs = WorldPlan::Places("crows look");
  std::vector<int> ways;
  for (size_t i = 0; i < crows_.size(); ++i) {
    // Measured from the original rotation, so the result is the same however far a crow has turned
    // since. A sign at 120 degrees and a crow that first looked to 30 give 90.
    const float way = signs[i].heading - crows_[i]->originalRotation.ToEuler().y;
    ways.push_back(static_cast<int>(std::lround(PositiveDegrees(way))));
  }
  return ways;
}

void CrowsPanelManager::Follow(const EscapeState& game, bool atOnce) {
  constexpr float Turns = 0.35f, WordComes = 0.6f;  // seconds
  const std::vector<FurnishedSpace::Place> out = WorldPlan::Places("words out"),
                                           fly = WorldPlan::Places("letters fly to");
  for (size_t i = 0; i < crows_.size(); ++i) {
    ObjectReseter& crow = *crows_[i];
    // The state holds the whole turn since the start, not the last step, so it is applied to the
    // original rotation and nothing adds up over repeated calls.
    crow.GoTo(crow.originalPosition, Quaternion::Around(Up, static_cast<float>(game.crows[i])) * crow.originalRotation,
              atOnce ? 0 : Turns);
    if (game.crowsRight & 1 << i)
      words_[i]->GoTo(out[i].position, WorldPlan::Turn(out[i]), atOnce ? 0 : WordComes, Turns);
    else
      words_[i]->ResetObject();
  }
  for (size_t i = 0; i < letters_.size(); ++i) {
    if (game.AllCrows())
      letters_[i]->GoTo(fly[i].position, WorldPlan::Turn(fly[i]), atOnce ? 0 : DoorLetters, Turns);
    else
      letters_[i]->ResetObject();
  }
  for (const Ref<ObjectReseter>& snake : snakes_) {
    if (game.AllCrows()) {
      Crawl(*snake, WorldPlan::Place("snakes go to").position, atOnce);
    } else {
      // Crawl hides a snake at its end, so a new game must show it again.
      snake->node().SetActive(true);
      snake->ResetObject();
    }
  }
}

// Head first, until it is so near that it slips under the door.
void CrowsPanelManager::Crawl(ObjectReseter& snake, Vector3 to, bool atOnce) {
  constexpr float SnakeMoveSpeed = 0.8f, SnakeDisappearDistance = 0.3f;  // metres a second, metres
  // Follow runs on every change, and a snake that is already gone must stay gone.
  if (!snake.node().active()) return;
  const Vector3 way = to - snake.originalPosition;
  // Stops short of the goal by the disappearing distance: over 4.3 metres it crawls 4, which takes
  // 5 seconds. A snake that starts nearer than 0.3 metres is hidden straight away.
  const float far = std::max(way.Length() - SnakeDisappearDistance, 0.0f);
  if (atOnce || far <= 0) return snake.node().SetActive(false);
  const Quaternion ahead = Quaternion::Looking(AlongGround(way)) * Quaternion::Around(Up, 90);
  snake.node().SetRotation(ahead);
  // The goal is worked out from the original position, so a repeated call during the crawl gives
  // the same one and doesn't start it again.
  snake.GoTo(snake.originalPosition + way.Unit() * far, ahead, far / SnakeMoveSpeed);
  // Set after GoTo, which clears Arrived when it takes a new goal.
  snake.Arrived = {&snake, [&snake] { snake.node().SetActive(false); }};
}
