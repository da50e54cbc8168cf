/*
 * Works the file window with clicks and keys over a real folder of small files and checks what its
 * callers are told. Most tests gather the answers in one string, where chosen names and refusals
 * are added in turn, so a wrong order or a repeated answer shows too. The saving tests steer the
 * first folder through a desktop configuration file, which must be written before the window is
 * asked for, and some read the files back afterwards. Windows need time to build their rows, so
 * time is run before the rows are looked for.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "app/Start.h"
#include "app/interface/files/FileDialog.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct FilePickerTest : testing::Test {
  Stage stage{StartQuelt};
  std::string folder = Files::Temporary() + "/picker-test";
  std::string told;
  // Just the last part of the path is kept, with a space after it, so castle.glb adds "castle.glb
  // ".
  Action<const QueltFilePicker::Paths&> chosen = [this](const QueltFilePicker::Paths& paths) {
    for (const std::string& path : paths) told += std::filesystem::path(path).filename().string() + " ";
  };
  Action<> dropped = [this] { told += "dropped "; };

  // What an interrupted run left behind is removed first, as it would add rows. Each file holds
  // its own name as text, by which a later check can tell that it was not overwritten.
  FilePickerTest() {
    Files::Remove(folder);
    for (const char* name : {"castle.glb", "Garden.GLTF", "notes.txt", "sub/inner.glb"})
      Files::Write(folder + "/" + name, name);
  }
  ~FilePickerTest() override { Files::Remove(folder); }

  // Runs 0.4 s before it looks, which gives a new window or folder time to show its rows, and goes
  // from the label up to the button around it. A missing name is reported, and the window itself
  // is returned because a reference has to refer to something.
  Node& Row(std::string_view name) {
    stage.Run(0.4);
    for (Label* label : stage.Find("FileDialog").AllBelow<Label>(false)) {
      if (label->text() == name) return label->node().Above<QueltButton>()->node();
    }
    ADD_FAILURE() << name << " is not shown";
    return stage.Find("FileDialog");
  }
  // Compares whole labels and runs no time itself, so a caller must let the window settle first.
  bool Shows(std::string_view name) {
    for (Label* label : stage.Find("FileDialog").AllBelow<Label>(false)) {
      if (label->text() == name) return true;
    }
    return false;
  }
};

TEST_F(FilePickerTest, OneFileIsChosenAmongThoseThatFit) {
  // The ending ".gltf" also has to let Garden.GLTF through, so capitals don't matter in the
  // filter.
  QueltFilePicker::ChooseFile(chosen, dropped, folder, {".glb", ".gltf"});
  stage.Click(Row("castle.glb"));
  EXPECT_TRUE(Shows("Garden.GLTF"));
  EXPECT_FALSE(Shows("notes.txt"));
  stage.Click("FileDialog/Card/Foot/Confirm");
  EXPECT_EQ(told, "castle.glb ");
  EXPECT_FALSE(FileDialog::IsOpen());
}

TEST_F(FilePickerTest, TwoClicksOpenAFolderAndThenAFile) {
  QueltFilePicker::ChooseFile(chosen, dropped, folder);
  stage.Click(Row("sub"));
  stage.Click(Row("sub"));
  // The clicks were too far apart to count as two.
  ASSERT_FALSE(Shows("inner.glb"));
  // The point is fetched once and clicked twice with no wait between, unlike the calls of Row
  // above, which run 0.4 s each time.
  Vector2 at = stage.Reach(Row("sub"));
  stage.ClickAt(at);
  stage.ClickAt(at);
  stage.Run(0.7);  // it comes up where the mouse is
  at = stage.Reach(Row("inner.glb"));
  stage.ClickAt(at);
  stage.ClickAt(at);
  EXPECT_EQ(told, "inner.glb ");
}

TEST_F(FilePickerTest, SeveralAreMarkedWithControl) {
  QueltFilePicker::ChooseFiles(chosen, dropped, folder);
  stage.Click(Row("castle.glb"));
  stage.Hold(Key::LeftControl);
  stage.Click(Row("notes.txt"));
  stage.Hold(Key::LeftControl, false);
  EXPECT_EQ(stage.Shown("Foot/Note").Get<Label>()->text(), "2 entries");
  stage.Press(Key::Enter);
  EXPECT_EQ(told, "castle.glb notes.txt ");
}

// The range is counted from castle.glb: to notes.txt it has 3 rows, back to castle.glb 1, and to
// notes.txt 3 again. Garden.GLTF lies between them because capitals are ignored in the order;
// sorted by bytes it would come before castle.glb, and the range would have 2.
TEST_F(FilePickerTest, ARangeIsMarkedWithShift) {
  QueltFilePicker::ChooseFiles(chosen, dropped, folder);
  stage.Click(Row("castle.glb"));
  stage.Hold(Key::LeftShift);
  stage.Click(Row("notes.txt"));
  stage.Click(Row("castle.glb"));  // from where it began
  stage.Click(Row("notes.txt"));
  stage.Hold(Key::LeftShift, false);
  EXPECT_EQ(stage.Shown("Foot/Note").Get<Label>()->text(), "3 entries");
}

TEST_F(FilePickerTest, InAHeadsetSeveralAreMarkedWithoutKeys) {
  stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::VR; });
  QueltFilePicker::ChooseFiles(chosen, dropped, folder);
  // With no keys held, each click switches its row. castle.glb is clicked twice and so ends
  // unmarked, which leaves the other two.
  for (const char* name : {"castle.glb", "Garden.GLTF", "notes.txt", "castle.glb"}) stage.Click(Row(name));
  stage.Run(0.1);
  EXPECT_FALSE(Row("castle.glb").Get<QueltButton>()->selected());
  EXPECT_TRUE(Row("notes.txt").Get<QueltButton>()->selected());
  stage.Click("FileDialog/Card/Foot/Confirm");
  EXPECT_EQ(told, "Garden.GLTF notes.txt ");

  QueltFilePicker::ChooseFiles(chosen, dropped, folder);
  // One click is enough to enter a folder here, while with a mouse a single click leaves it
  // closed.
  stage.Click(Row("sub"));
  stage.Run(0.4);
  EXPECT_TRUE(Shows("inner.glb"));
}

TEST_F(FilePickerTest, ChangingOnesMindTellsThoseWhoWait) {
  QueltFilePicker::ChooseFile(chosen, dropped, folder);
  stage.Run(0.3);
  stage.Press(Key::Escape);
  // The save question is still open when the next question comes. Its caller must hear of that
  // through an empty path, and nothing is told about the last question, which stays open.
  QueltFilePicker::SaveText("list.csv", "a,b", "text/csv",
                            [this](const std::string& path) { told += path.empty() ? "unsaved " : "saved "; });
  QueltFilePicker::ChooseFile(chosen, dropped, folder);  // another question drops the first
  EXPECT_EQ(told, "dropped unsaved ");
}

TEST_F(FilePickerTest, ATextIsSavedAndReplacesOnlyWhenSeen) {
  QueltFilePicker::ChooseFile(chosen, {}, folder);  // later windows begin where the last one was
  stage.Run(0.3);
  stage.Press(Key::Escape);
  std::string saved;
  // The variable holds for the whole process, so it is taken back right after the call. The window
  // therefore has to look up the documents folder within SaveText and not later.
  setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
  Files::Write(folder + "/user-dirs.dirs", "# made by the desktop\nXDG_DOCUMENTS_DIR=\"" + folder + "\"\n");
  QueltFilePicker::SaveText("notes.txt", "é", "text/plain", [&](const std::string& path) { saved = path; });
  unsetenv("XDG_CONFIG_HOME");
  stage.Run(0.4);
  EXPECT_TRUE(Shows("Replace"));
  // The "2" is added to the suggested name, giving notes.txt2. No such file exists, so the button
  // stops offering to replace one.
  stage.TypeInto("FileDialog/Card/Foot/Name/Box", "2");
  EXPECT_FALSE(Shows("Replace"));
  stage.Click("FileDialog/Card/Foot/Confirm");
  EXPECT_EQ(saved, folder + "/notes.txt2");
  // The saved text begins with a UTF-8 byte order mark in front of what was passed in.
  EXPECT_EQ(Files::Read(saved), "\uFEFFé");
  EXPECT_EQ(Files::Read(folder + "/notes.txt"), "notes.txt");
}

// On Linux, /proc takes no new files, so the save fails whoever runs the test. The caller gets an
// empty path and the person a notice.
TEST_F(FilePickerTest, AFolderThatRefusesAFileIsSaid) {
  setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
  Files::Write(folder + "/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"/proc\"\n");
  QueltFilePicker::SaveText("list.csv", "a,b", "text/csv",
                            [this](const std::string& path) { told += path.empty() ? "unsaved" : "saved"; });
  unsetenv("XDG_CONFIG_HOME");
  stage.Run(0.4);
  stage.Click("FileDialog/Card/Foot/Confirm");
  EXPECT_EQ(told, "unsaved");
  stage.Run(0.5);
  const auto notices = stage.Find("QueltToasts").AllBelow<Label>(false);
  EXPECT_TRUE(std::ranges::count(notices, "“list.csv” can’t be saved there. Choose another folder.", &Label::text));
}

TEST_F(FilePickerTest, AFileLendsItsNameAndIsOnlyReplacedByTheButton) {
  std::string saved;
  setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
  Files::Write(folder + "/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"" + folder + "\"\n");
  QueltFilePicker::SaveText("new.txt", "é", "text/plain", [&](const std::string& path) { saved = path; });
  unsetenv("XDG_CONFIG_HOME");
  Node& row = Row("notes.txt");
  // One click puts the file's name in place of new.txt, and a second must not save over the file,
  // though two clicks open a file when choosing. Replacing is left to the button.
  stage.Click(row);
  stage.Click(row);
  ASSERT_TRUE(FileDialog::IsOpen());
  EXPECT_TRUE(Shows("Replace"));
  stage.TypeInto("FileDialog/Card/Foot/Name/Box", "2");
  stage.Click("FileDialog/Card/Foot/Confirm");
  EXPECT_EQ(saved, folder + "/notes.txt2");
  EXPECT_EQ(Files::Read(folder + "/notes.txt"), "notes.txt");
}

TEST_F(FilePickerTest, AFolderOfManyFilesHasRowsForThoseInSight) {
  for (int i = 0; i < 2000; ++i) Files::Write(folder + "/many/" + std::to_string(i), "");
  QueltFilePicker::ChooseFile(chosen, dropped, folder + "/many");
  stage.Run(0.4);
  EXPECT_TRUE(Shows("0"));
  stage.Scroll("FileDialog/Card/Middle/Side/Files", -3);
  stage.Run(1);
  EXPECT_FALSE(Shows("0"));
  // Of 2000 files, those out of sight must have no buttons. The limit of 40 covers the whole
  // window, including buttons that aren't rows.
  EXPECT_LT(stage.Find("FileDialog").AllBelow<QueltButton>().size(), 40u);
}

TEST_F(FilePickerTest, TheWindowFitsSmallScreens) {
  Screen::Set({900, 500});
  QueltFilePicker::ChooseFile(chosen, dropped, folder);
  stage.Run(0.5);
  EXPECT_GE(stage.Shown("Foot").Get<Box>()->Corners()[0].y, 0);
  // The screen shrinks and the interface grows while the window is open, so the window has to fit
  // itself again without being reopened. A foot with a corner below 0 would stick out of the
  // screen.
  Screen::Set({700, 400});
  QueltUiScale::Set(QueltUiScale::Size::Larger);
  stage.Run(0.1);
  EXPECT_GE(stage.Shown("Foot").Get<Box>()->Corners()[0].y, 0);
}

}  // namespace
