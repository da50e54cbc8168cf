/*
 * Plays a short film with FilmPlayer into a small render target and checks its time, pictures,
 * sound and events. The fixture puts the player on a stage and gives it the film and the target; a
 * test then lets time pass with stage.Run. Because the film gets steadily lighter, the brightness
 * in the middle of the target tells which picture is shown, and Shown does that sum.
 */
#include <gtest/gtest.h>

#include "base/data/Files.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/film/FilmPlayer.h"
#include "tests/support/Fixture.h"
#include "tests/support/engine/Stage.h"

namespace {

// Three seconds at 25 pictures a second, with a tone. Each picture is a little lighter than the one before.
const std::string Rising = Fixture("engine/film/rising.mp4");

struct FilmTest : testing::Test {
  Stage stage;
  FilmPlayer& film = stage.Add("Screen").Add<FilmPlayer>([](FilmPlayer& film) { film.address = Rising; });

  Own<RenderTarget> screen = Make<RenderTarget>(64, 48);
  FilmTest() {
    FilmPlayer::patient = true;
    film.target = screen;
  }
  // Turns the grey in the middle of the target back into a picture number. The 255 steps of full
  // range become 219 steps of luma, and each picture is two of those lighter: a level of 58 gives
  // 58 * 219 / 255 / 2 = 24.9, so picture 25.
  int Shown() {
    int level = Device::Read(*screen).At(32, 24)[0];  // full range: luma 16 is 0
    return static_cast<int>(std::lround(level * 219.0 / 255 / 2));
  }
};

TEST_F(FilmTest, ShowsTheRightPictureAtEachTime) {
  film.Prepare();
  stage.Frame();
  EXPECT_TRUE(film.IsPrepared());
  EXPECT_EQ(film.width(), 64);
  EXPECT_NEAR(film.length(), 3, 0.1);
  film.Play();
  stage.Run(1);
  EXPECT_NEAR(film.time(), 1, 0.05);
  EXPECT_NEAR(Shown(), 25, 2);
  EXPECT_NEAR(static_cast<double>(film.picture()), 25, 2);
  film.Pause();
  stage.Run(0.5);
  EXPECT_NEAR(Shown(), 25, 2);
  // A jump has to show its picture even in a paused film. At 25 a second, 2.5 s is picture 62 and
  // 0.2 s is picture 5; playing on for 0.4 s then leads from 5 to 15.
  film.SetTime(2.5);  // while it stands still
  stage.Run(0.1);
  EXPECT_NEAR(Shown(), 62, 2);
  film.SetTime(0.2);
  stage.Run(0.1);
  EXPECT_NEAR(Shown(), 5, 2);
  film.Play();
  stage.Run(0.4);
  EXPECT_NEAR(Shown(), 15, 2);
}

TEST_F(FilmTest, LargeOnesAreShownSmallerAndCleanToTheirEdges) {
  // A width of 64 comes down to 31, and the height follows: 31 * 48 / 64 = 23.25, so 23.
  film.longest = 31;
  film.target = screen = Make<RenderTarget>(31, 23);
  film.Play();
  stage.Run(1);
  EXPECT_EQ(film.width(), 31);
  Pixels pixels = Device::Read(*screen);
  for (int y : {0, 11, 22}) {
    for (int x : {0, 15, 30}) EXPECT_NEAR(pixels.At(x, y)[0], pixels.At(15, 11)[0], 2) << x << ' ' << y;
  }
  film.Stop();
  // Without a target the player has to make one itself, in the reduced size.
  film.target = nullptr;
  film.Play();
  stage.Run(0.5);
  EXPECT_EQ(film.target->height(), 23);
}

TEST_F(FilmTest, AHalfOneEndsWhereItsTimeIsOver) {
  // Six tenths of the bytes are kept, so the file breaks off early. The player must stop by
  // itself, whether it runs into the gap or is sent to 2.9 s.
  std::string whole = *Files::Read(Rising), half = Files::Data() + "/half.mp4";
  ASSERT_TRUE(Files::Write(half, whole.substr(0, whole.size() * 6 / 10)));
  film.address = half;
  film.Play();
  stage.Run(4);
  EXPECT_FALSE(film.playing());
  film.Play();
  stage.Run(0.2);
  film.SetTime(2.9);
  stage.Run(1);
  EXPECT_FALSE(film.playing());
}

TEST_F(FilmTest, SaysWhatHappensAndInWhichOrder) {
  struct Listener : Component {
    std::string diary;
  };
  Listener& listener = stage.Add("Listener").Add<Listener>();
  film.prepared.Listen(&listener, [&listener] { listener.diary += "prepared "; });
  film.seeked.Listen(&listener, [&listener] { listener.diary += "seeked "; });
  film.finished.Listen(&listener, [&listener] { listener.diary += "finished "; });
  film.failed.Listen(&listener, [&listener](std::string) { listener.diary += "failed "; });
  film.Play();
  stage.Run(3.3);
  EXPECT_EQ(listener.diary, "prepared finished ");
  EXPECT_FALSE(film.playing());
  film.loop = true;
  // Playing on from the end goes back to the start. That is told as a seek, and "prepared" isn't
  // said a second time.
  film.Play();
  stage.Run(1);
  EXPECT_EQ(listener.diary, "prepared finished seeked ");  // it begins again
  EXPECT_NEAR(film.time(), 1, 0.1);
  // Cleared before Stop, so the last check also shows that stopping adds nothing to the diary.
  listener.diary.clear();
  film.Stop();
  for (std::string wrong : {std::string("/nowhere.mp4"), Fixture("support/Main.cpp"), Fixture("support")}) {
    film.address = wrong;
    film.Play();
    stage.Run(0.1);
    EXPECT_FALSE(film.playing());
  }
  EXPECT_EQ(listener.diary, "failed failed failed ");
}

TEST_F(FilmTest, SoundAndPicturesStayTogether) {
  film.Play();
  stage.Run(2);
  EXPECT_NEAR(film.time(), 2, 0.05);
  EXPECT_GT(Sounds::mixer().Peak(), 0.05f);
  film.mute = true;
  stage.Run(0.2);
  EXPECT_LT(Sounds::mixer().Peak(), 0.01f);
  // The sound comes back before the pause, so that the silence after it is due to pausing and not
  // to muting.
  film.mute = false;
  stage.Run(0.1);
  film.Pause();
  stage.Run(0.1);
  EXPECT_LT(Sounds::mixer().Peak(), 0.01f);
}

}  // namespace
