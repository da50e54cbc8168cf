/*
 * Stands a visitor before a character, tilts the camera down, previews a quiz in which she speaks,
 * and checks where her face lands on the screen and that closing leaves no dark veil.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "engine/interface/canvas/Box.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/StandBefore.h"

using namespace Quelt::Creator;

TEST(QuizAskerTest, WhoAsksIsSeenBesideTheCardThoughOneLookedDownFromAbove) {
  Visitor mila;
  const QueltCharacter* ada = MeetAda(mila);
  ASSERT_TRUE(ada);
  StandBefore(mila, *ada, 4, 1);
  CameraOrbit::Current()->yDeg = 40;
  mila.Run(1);
  QuizDef quiz = QuizLibrary::Blank("Talk", QuizDef::Graded, "en");
  quiz.items[0].speaker = "Ada";
  QueltQuizzes::Preview(quiz, "", "en");
  mila.Run(3);
  const Vector2 screen = Screen::Size();
  const Vector3 face = Camera::Main()->ToScreen(ada->Head().position());
  // Corner 2 is on the right of the card, so the face has to be between that edge and 95% of the
  // width, and from 56% to 76% of the height.
  EXPECT_GT(face.x, mila.stage.Shown("QueltQuizCard/Card").Get<Box>()->Corners()[2].x);
  EXPECT_LT(face.x, 0.95f * screen.x);
  EXPECT_NEAR(face.y, 0.66f * screen.y, 0.1f * screen.y) << "with room for the rest of them";
  QuizPlayer::Close();
  mila.Run(0.05);
  EXPECT_FALSE(mila.stage.Find("FadingVeil/Veil").shown()) << "the bright room would turn dark for a moment";
}
