/*
 * Exercises the file cache over real HTTP on this machine: SmallWeb answers by path, and HangingUp
 * breaks its answers off half way. A fixture test builds a request with Get, hands it to files_
 * and runs stage_ until the callbacks have written the expected text into said_. Locking gate_
 * holds back paths that start with /slow, so that a test can look at downloads in mid-flight; it
 * must unlock before it awaits their end. The CacheIndex tests need neither server nor stage, only
 * a folder of their own. Files::SetRoom plays the full disk, and each test that uses it puts the
 * limit back to INT64_MAX.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <filesystem>

#include "app/Start.h"
#include "app/files/downloads/AlertSaver.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/data/Files.h"
#include "tests/support/app/SmallWeb.h"

namespace {

// The order of the members matters. gate_ and well_ come before web_, whose handler uses them, and
// files_ is taken after stage_ has started the program. They are destroyed the other way round, so
// the server is gone before the mutex it waits on.
class CacheSystemTest : public testing::Test {
 protected:
  std::mutex gate_;  // held, it keeps "/slow..." waiting
  // When false, /flaky.txt fails once and sets this back to true, whereas /part.txt sends only a
  // part for as long as it stays false.
  std::atomic<bool> well_ = true;
  SmallWeb web_{[this](const HttpRequest& request) -> HttpResponse {
    // The guard lives no longer than this if: it waits for the gate and lets go at once, so slow
    // answers don't hold each other up.
    if (request.path.starts_with("/slow")) std::lock_guard wait(gate_);
    if (request.path == "/flaky.txt" && !well_.exchange(true)) return {.status = 503};
    if (request.path == "/part.txt" && !well_) return {.status = 206, .type = "text/plain", .body = "aaa"};
    if (request.path == "/missing.png") return {.status = 404, .type = "text/html", .body = "<html>404</html>"};
    if (request.path == "/page.png") return {.type = "text/html; charset=utf-8", .body = "<html>sign in</html>"};
    if (request.path == "/page.html") return {.type = "text/html", .body = "<html>a page</html>"};
    if (request.path == "/wrong.glb") return {.type = "model/gltf-binary", .body = "{\"error\":\"no\"}"};
    // 4 + 2000 bytes, the 2004 that a test below expects on the disk.
    if (request.path.ends_with(".glb") || request.path.ends_with(".GLB"))
      return {.type = "model/gltf-binary", .body = "glTF" + std::string(2000, 'x')};
    return {.type = "text/plain", .body = std::string(1000, 'a')};
  }};
  Stage stage_{StartQuelt};
  CacheSystem& files_ = *CacheSystem::Instance.Get();
  std::string said_;

  CacheSystem::Request Get(std::vector<std::string> paths, const std::string& name = "") {
    for (std::string& path : paths) {
      if (path.starts_with("/")) path = web_.Link(path);
    }
    return {.links = paths,
            .callback = [this, name] { said_ += name + "done "; },
            .callbackfail = [this, name](const std::string& why) { said_ += name + why + " "; }};
  }
  // The whole text has to match, so a callback that comes twice or with another reason makes this
  // fail. said_ is emptied for the next round.
  void Await(const std::string& words) {
    EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return said_ == words; })) << said_;
    said_.clear();
  }
};

}  // namespace

// Eight links, one of them a repeat and one empty. What can't be had is left out, and the run ends
// with done all the same.
TEST_F(CacheSystemTest, BringsWhatIsMissingAndLeavesOutWhatIsNoFile) {
  files_.DownloadObject(Get(
      {"/chair.GLB?v=2", "/missing.png", "/page.png", "/page.html", "/wrong.glb", "/flaky.txt", "/chair.GLB?v=2", ""}));
  EXPECT_TRUE(files_.isDownloading);
  Await("done ");
  // The link is looked up with its query, while the file on the disk gets the extension of the
  // path in small letters.
  std::string chair = files_.isFileExists(web_.Link("/chair.GLB?v=2"));
  EXPECT_TRUE(chair.ends_with(".glb"));
  EXPECT_EQ(Files::Size(chair), 2004u);
  EXPECT_EQ(web_.Asked("GET /chair.GLB"), 1);
  // A 404 is asked for three times. An answer that arrives whole but holds the wrong thing isn't
  // asked for again.
  EXPECT_EQ(web_.Asked("GET /missing.png"), 3);
  EXPECT_EQ(web_.Asked("GET /wrong.glb"), 1);
  // Here a page is the right content, because the link itself ends in .html.
  EXPECT_TRUE(files_.doesModelExist(web_.Link("/page.html")));
  for (const char* path : {"/missing.png", "/page.png", "/wrong.glb"})
    EXPECT_FALSE(files_.doesModelExist(web_.Link(path))) << path;
  EXPECT_FALSE(files_.isDownloading);

  // The next answer will be a 503 and the one after it sound. Without Forget the copy from the
  // first run would do, and no request would be made.
  well_ = false;
  files_.Forget(web_.Link("/flaky.txt"));
  files_.DownloadObject(Get({"/flaky.txt", "/chair.GLB?v=2"}));
  Await("done ");
  EXPECT_TRUE(files_.doesModelExist(web_.Link("/flaky.txt")));
  EXPECT_EQ(web_.Asked("GET /chair.GLB"), 1);
}

// What others place in a room names any link they like.
TEST_F(CacheSystemTest, NoLinkLeadsToAFileOfThisDevice) {
  // /dev/zero never ends, so reading it as a file would never finish. The scheme is refused in
  // capitals as well, and the chair in the same run still arrives.
  files_.DownloadObject(Get({"file:///dev/zero", "FILE:///dev/zero", "/chair.glb"}));
  Await("done ");
  EXPECT_FALSE(files_.doesModelExist("file:///dev/zero"));
  EXPECT_TRUE(files_.doesModelExist(web_.Link("/chair.glb")));
}

// Unlike a 404, a server that can't be reached fails the whole run. The message names the file
// without the rest of its link.
TEST_F(CacheSystemTest, AServerOutOfReachFailsTheRun) {
  files_.DownloadObject(Get({"http://127.0.0.1:1/far/table.glb"}));
  Await("Failed to load file table.glb ");
  // A request without callbacks, which may still be running when the test ends.
  files_.DownloadObject({.links = {"http://127.0.0.1:1/far/table.glb"}});
}

// Says that a file of 1000 bytes comes, and hangs up in the middle of it, so many times.
class HangingUp {
 public:
  explicit HangingUp(int times) : times_(times) {
    listener_ = socket(AF_INET, SOCK_STREAM, 0);
    // The port is left at 0, so the system picks a free one, and getsockname reads it back for the
    // link.
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    listen(listener_, 8);
    link = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/half.txt";
    thread_ = std::thread([this] {
      // The connection is closed in the loop's step, so continue closes it, too. Once the
      // destructor shuts the listener down, accept returns a negative value and the thread ends.
      for (int line; (line = accept(listener_, nullptr, nullptr)) >= 0; close(line)) {
        char request[2048];
        if (read(line, request, sizeof request) <= 0) continue;
        // The header promises 1000 bytes each time, but the first answers carry only 400 before
        // the connection closes. With times at 2, the third answer is whole.
        std::string answer = "HTTP/1.1 200 OK\r\nContent-Length: 1000\r\nConnection: close\r\n\r\n" +
                             std::string(times_-- > 0 ? 400 : 1000, 'a');
        if (write(line, answer.data(), answer.size()) < 0) continue;
      }
    });
  }
  // shutdown wakes accept, join waits for the thread, and only then is the descriptor closed;
  // closed earlier, its number could go to something else while the thread still uses it.
  ~HangingUp() {
    shutdown(listener_, SHUT_RDWR);
    thread_.join();
    close(listener_);
  }
  std::string link;

 private:
  int times_, listener_;
  std::thread thread_;
};

TEST_F(CacheSystemTest, HalfAnAnswerIsNoFile) {
  // A file gets three tries in a run. Two broken answers leave the third for success, while three
  // use up all tries and fail the run. In the run after that, the fourth answer is whole.
  HangingUp twice(2), always(3);
  files_.DownloadObject(Get({twice.link}));
  Await("done ");
  EXPECT_EQ(Files::Size(files_.isFileExists(twice.link)), 1000u);
  files_.DownloadObject(Get({"/a.txt", always.link}));
  Await("Failed to load file half.txt ");
  EXPECT_FALSE(files_.doesModelExist(always.link));
  files_.DownloadObject(Get({"/a.txt", always.link}));  // the next try works, and nothing fetched is lost
  Await("done ");
  EXPECT_EQ(web_.Asked("GET /a.txt"), 1);
}

// The 400 bytes of the broken answer must neither set the counter back when the file is begun
// again nor be counted twice: eight files of 1000 bytes end at 8000.
TEST_F(CacheSystemTest, ProgressOnlyGoesForward) {
  HangingUp once(1);
  files_.DownloadObject(Get({"/a.txt", "/b.txt", "/c.txt", "/d.txt", "/e.txt", "/f.txt", "/g.txt", once.link}));
  int64_t before = 0;
  EXPECT_TRUE(SmallWeb::Until(stage_, [&] {
    EXPECT_GE(files_.BytesDownloaded, before);
    before = files_.BytesDownloaded;
    return !said_.empty();
  }));
  EXPECT_EQ(before, 8000);
}

// A 206 is no success when the whole file was asked for. After three tries nothing is kept, but
// the run ends with done, as it does with a 404.
TEST_F(CacheSystemTest, APartIsNoFile) {
  well_ = false;  // the server thinks that we want to go on where we never were
  files_.DownloadObject(Get({"/part.txt"}));
  Await("done ");
  EXPECT_EQ(web_.Asked("GET /part.txt"), 3);
  EXPECT_FALSE(files_.doesModelExist(web_.Link("/part.txt")));
  well_ = true;
  files_.DownloadObject(Get({"/part.txt"}));
  Await("done ");
  EXPECT_EQ(Files::Size(files_.isFileExists(web_.Link("/part.txt"))), 1000u);
}

TEST_F(CacheSystemTest, SilenceIsGivenUpAndTriedAgain) {
  gate_.lock();
  files_.DownloadObject(Get({"/slow.txt"}));
  SmallWeb::Until(stage_, [&] { return web_.Asked("GET /slow.txt") == 1; });
  // A single frame of 46 s while the server keeps silent: the request is given up and sent again.
  stage_.Frame(46);
  EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return web_.Asked("GET /slow.txt") == 2; }));
  // Through the second try the link still counts as being downloaded. Once the file is there,
  // progressOf says -1.
  EXPECT_TRUE(files_.isAlreadyDownloading(web_.Link("/slow.txt")));
  gate_.unlock();
  Await("done ");
  EXPECT_EQ(files_.progressOf(web_.Link("/slow.txt")), -1);
}

// Each of the six runs wants the shared file and one of its own. Four go at once and two wait, yet
// the shared file is fetched once and serves them all.
TEST_F(CacheSystemTest, FourRunsAtOnceAndEachFileOnce) {
  gate_.lock();
  for (const char* name : {"1", "2", "3", "4", "5", "6"})
    files_.DownloadObject(Get({"/slow same.txt", std::string("/slow") + name}, name));
  SmallWeb::Until(stage_, [&] { return web_.Asked("GET /slow4") == 1; });
  // Leaves the fifth run time to show up at the server, in case it doesn't wait.
  stage_.Run(0.2);
  EXPECT_EQ(web_.Asked("GET /slow same.txt"), 1);
  EXPECT_EQ(web_.Asked("GET /slow5"), 0);
  gate_.unlock();
  // Six texts such as "1done ", of 6 characters each, make 36.
  EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return said_.size() == 36; })) << said_;
  EXPECT_LT(said_[0], '5');  // those that had to wait end later
  EXPECT_EQ(web_.Asked("GET /slow same.txt"), 1);
}

TEST_F(CacheSystemTest, CancellingEndsAllAndTheNextTryWorks) {
  gate_.lock();
  files_.DownloadObject(Get({"/slow.txt", "/quick.txt"}));
  // Waits until one file is complete and the other is held, so that cancelling meets both. The
  // complete one stays and isn't asked for again.
  SmallWeb::Until(stage_,
                  [&] { return web_.Asked("GET /slow.txt") == 1 && files_.doesModelExist(web_.Link("/quick.txt")); });
  files_.CancelEntryDownloads();
  Await("cancelled ");
  gate_.unlock();
  files_.DownloadObject(Get({"/slow.txt", "/quick.txt"}));
  Await("done ");
  EXPECT_EQ(web_.Asked("GET /quick.txt"), 1);
}

// Nothing is fetched before the question is answered. The check counts the missing picture as
// well, hence 3/3.
TEST_F(CacheSystemTest, AsksOneQuestionAtATime) {
  CacheSystem::Request first = Get({"/a.txt", "/b.txt", "/missing.png"}, "1"), second = Get({"/c.txt"}, "2");
  first.showAcceptanceUi = second.showAcceptanceUi = true;
  std::string checked;
  first.onCheckProgress = [&](int done, int all) { checked = std::to_string(done) + "/" + std::to_string(all); };
  files_.DownloadObject(first);
  ASSERT_TRUE(SmallWeb::Until(stage_, [] { return Quelt::UI::QueltPopup::IsOpen(); }));
  files_.DownloadObject(second);
  EXPECT_EQ(web_.Asked("GET /a.txt"), 0);
  stage_.Run(0.5);
  stage_.Click("ConfirmButton");
  ASSERT_TRUE(SmallWeb::Until(stage_, [&] { return said_ == "1done "; })) << said_;
  EXPECT_EQ(checked, "3/3");
  stage_.Run(0.5);
  EXPECT_TRUE(SmallWeb::Until(stage_, [] { return Quelt::UI::QueltPopup::IsOpen(); }));
  // The run whose question is abandoned hears a denial. said_ still holds the end of the first
  // run, so both texts are awaited.
  files_.AbandonQuestions();
  Await("1done 2Download denied ");
  EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
  second = Get({"/a.txt"}, "3");  // nothing is missing: nothing to ask
  second.showAcceptanceUi = true;
  files_.DownloadObject(second);
  Await("3done ");
}

TEST_F(CacheSystemTest, AQuestionComesBackWhenAnotherMessageTookItsPlace) {
  using Quelt::UI::QueltPopup;
  // Some popup or other may be open, so the message is searched for the subject that own passes
  // along.
  auto asks = [] {
    return QueltPopup::IsOpen() &&
           Scenes::Find("QueltPopup")->Find("Message")->Get<Label>()->text().find("Chair") != std::string::npos;
  };
  // onFail adds the reason without a space, so the exact text awaited at the end also shows that
  // it was heard just once, despite the double click.
  auto own = [&](const std::string& name) {
    files_.DownloadWithoutQueue({.links = {web_.Link("/" + name)},
                                 .callback = [this] { said_ += "done "; },
                                 .onFail = [this](const std::string& why) { said_ += why; },
                                 .showAcceptanceUi = true,
                                 .subject = "Chair"});
  };
  QueltPopup::Notify("", "Something else");
  own("a.txt");
  own("a.txt");  // a double click asks once
  stage_.Run(0.5);
  // The sizes are asked for with HEAD before the question can appear.
  SmallWeb::Until(stage_, [&] { return web_.Asked("HEAD /a.txt") == 1; });
  stage_.Run(0.5);
  EXPECT_FALSE(asks());  // nobody is interrupted
  QueltPopup::Close();
  ASSERT_TRUE(SmallWeb::Until(stage_, asks));
  QueltPopup::Notify("", "Something else");
  stage_.Run(0.5);
  // The question was pushed aside without an answer. Closing the other message must bring it back
  // and not count as a refusal.
  QueltPopup::Close();
  ASSERT_TRUE(SmallWeb::Until(stage_, asks));
  stage_.Run(0.5);
  stage_.Click("CancelButton");
  Await(Quelt::UI::QueltLoc::Get("download.declined"));
  stage_.Run(0.2);
  EXPECT_FALSE(QueltPopup::IsOpen());
}

// An entry that was given up must neither ask nor go on fetching.
TEST_F(CacheSystemTest, NothingIsAskedOrFetchedForWhoIsGone) {
  // Any call is an error: the callback is bound to the visitor and must end with it.
  struct Visitor : Object {
    void Hear() { ADD_FAILURE(); }
  };
  std::vector<std::string> links;
  for (int i = 0; i < 10; ++i) links.push_back(web_.Link("/slow" + std::to_string(i)));
  // In the first round the visitor leaves while the sizes are asked for, in the second in the
  // middle of the downloads.
  for (bool asks : {true, false}) {
    auto visitor = Make<Visitor>();
    gate_.lock();
    files_.DownloadObject({.links = links, .callback = {visitor.Get(), &Visitor::Hear}, .showAcceptanceUi = asks});
    // Six requests are under way at once, /slow0 to /slow5, so /slow6 is the first that must never
    // be sent.
    SmallWeb::Until(stage_, [&] { return web_.Asked(asks ? "HEAD /slow5" : "GET /slow5") == 1; });
    visitor = nullptr;
    stage_.Frame();
    gate_.unlock();
    // Until returns false when its time, here 0.5 s, runs out before the condition holds, and that
    // is the wanted result.
    EXPECT_FALSE(
        SmallWeb::Until(stage_, [&] { return Quelt::UI::QueltPopup::IsOpen() || web_.Asked("GET /slow6"); }, 0.5));
    EXPECT_FALSE(files_.isDownloading);
  }
  EXPECT_TRUE(files_.doesModelExist(links[5]));  // what was on its way is kept
}

// Files go by the last part of their path, without the query, into downloads. objects.json is also
// the name of the cache's own list, so the test checks that the list still holds x and that the
// odd links leave no other file in the folder.
TEST_F(CacheSystemTest, FilesForPeopleHaveAFolderToThemselves) {
  auto fetch = [this](const std::string& path) {
    Task<> done = files_.DownloadFile(path.starts_with("http") ? path : web_.Link(path));
    EXPECT_TRUE(SmallWeb::Until(stage_, [&] { return done.Done(); }));
  };
  files_.Keep("x", "kept");
  for (const char* path : {"/papers/plan.txt?v=1", "/objects.json", "/a/..", "/a/..\\objects\\objects.json", "/a/",
                           "http://127.0.0.1:1/far.txt"})
    fetch(path);
  EXPECT_EQ(Files::List(Files::Data() + "/downloads"), (std::vector<std::string>{"objects.json", "plan.txt"}));
  ASSERT_TRUE(files_.getFilesJsonList());
  EXPECT_EQ(files_.getFilesJsonList()->at(0).link, "x");
}

// The progress comes as ready text. A request without links still calls back, or its caller would
// wait for ever.
TEST_F(CacheSystemTest, AnOwnListTellsHowFarItIs) {
  std::string progress;
  files_.DownloadWithoutQueue({.links = {web_.Link("/a.txt"), web_.Link("/b.txt")},
                               .callback = [this] { said_ += "done "; },
                               .onProgress = [&](const std::string& text) { progress = text; }});
  Await("done ");
  EXPECT_TRUE(progress.starts_with("File ")) << progress;
  files_.DownloadWithoutQueue({.callback = [this] { said_ += "empty "; }});
  Await("empty ");
}

TEST_F(CacheSystemTest, AFullDiskIsSaidAndTheNextTryWorks) {
  Files::SetRoom(1500);  // for one file and its line in the list
  files_.DownloadObject(Get({"/a.txt", "/b.txt"}));
  Await("done ");
  // Either file may get the room, so only one of the two being there is required. The 3 requests
  // at the end are two from the first run and one for the file left out.
  EXPECT_NE(files_.doesModelExist(web_.Link("/a.txt")), files_.doesModelExist(web_.Link("/b.txt")));
  stage_.Run(0.1);
  EXPECT_TRUE(stage_.Has("QueltToasts"));
  Files::SetRoom(INT64_MAX);
  files_.DownloadObject(Get({"/a.txt", "/b.txt"}));
  Await("done ");
  EXPECT_TRUE(files_.doesModelExist(web_.Link("/a.txt")) && files_.doesModelExist(web_.Link("/b.txt")));
  EXPECT_EQ(web_.Asked("GET /a.txt") + web_.Asked("GET /b.txt"), 3);
}

// ---- the list of files

namespace {
struct Folder {
  // The process id keeps test programs that run at the same time out of each other's folder.
  std::string path = Files::Temporary() + "/quelt-cache-" + std::to_string(getpid()) + "/";
  Folder() { Files::Remove(path); }
  ~Folder() { Files::Remove(path); }
  // age is in seconds before a fixed moment, so a larger one means an older file, however quickly
  // the files are written.
  void Put(const std::string& name, size_t size, int age = 0) const {
    Files::Write(path + name, std::string(size, 'a'));
    struct timespec times[2] = {{1'000'000'000 - age, 0}, {1'000'000'000 - age, 0}};
    utimensat(AT_FDCWD, (path + name).c_str(), times, 0);
  }
  std::string List() const { return Files::Read(path + "objects.json").value_or("none"); }
};
}  // namespace

TEST(CacheIndex, MakesUpForWhatAFullDiskRefused) {
  Folder folder;
  for (const char* name : {"1", "2", "3"}) folder.Put(name, 10);
  CacheIndex index(folder.path);
  index.Record("a", "1");
  Files::SetRoom(5);
  // Five bytes are too few for this line. The index remembers it and writes it together with the
  // next one, so a new index over the folder finds 1 file before and 3 after.
  index.Record("b", "2");
  Files::SetRoom(INT64_MAX);
  EXPECT_EQ(CacheIndex(folder.path).Count(), 1u);
  index.Record("c", "3");
  EXPECT_EQ(CacheIndex(folder.path).Count(), 3u);
}

// The half line of a killed program must not swallow the next one, even if there was no room to tidy up.
TEST(CacheIndex, AHalfLineSwallowsNothing) {
  Folder folder;
  for (const char* name : {"1", "2", "3"}) folder.Put(name, 10);
  Files::Write(folder.path + "objects.json", "{\"link\":\"a\",\"clientName\":\"1\"}\n{\"link\":\"b\",\"cli");
  // Without room the broken list can't be rewritten on opening, so Record itself must keep its
  // line apart from the half one.
  Files::SetRoom(0);
  CacheIndex index(folder.path);
  EXPECT_EQ(index.Count(), 1u);
  Files::SetRoom(INT64_MAX);
  index.Record("c", "3");
  EXPECT_EQ(CacheIndex(folder.path).FileOf("c"), folder.path + "3");
}

// Of two lines for one link the first counts, and names that differ only in case are both dropped.
// So are lines whose file is missing or empty, whose name leads out of the folder, or that are cut
// off.
TEST(CacheIndex, ReadsWhatIsSoundAndTidiesUp) {
  Folder folder;
  for (const char* name : {"1.png", "2.png", "Same", "same", "5"}) folder.Put(name, 10);
  folder.Put("empty", 0);  // by a power cut
  Files::Write(folder.path + "objects.json", R"({"link":"a","clientName":"1.png"}
{"link":"a","clientName":"2.png"}

{"link":"c","clientName":"Same"}
{"link":"d","clientName":"same"}
{"link":"gone","clientName":"no longer there"}
{"link":"cut","clientName":"empty"}
{"link":"sly","clientName":"../1.png"}
{"link":"q\"uote","clientName":"2.png"}
{"link":"half","clientN)");
  CacheIndex index(folder.path);
  EXPECT_EQ(index.FileOf("a"), folder.path + "1.png");
  EXPECT_EQ(index.FileOf("q\"uote"), folder.path + "2.png");
  for (const char* link : {"c", "d", "gone", "cut", "sly", "half", ""}) EXPECT_EQ(index.FileOf(link), "") << link;
  index.Record("new", "5");
  index.Record("a", "5");  // keeps its name
  CacheIndex again(folder.path);
  // Left are a, the link with the quote, and new.
  EXPECT_EQ(again.Count(), 3u);
  EXPECT_EQ(again.FileOf("new"), folder.path + "5");
  EXPECT_EQ(again.FileOf("a"), folder.path + "1.png");
}

// Five files of 200 bytes are exactly the 1000 allowed, so they stay; the leftover of 500 is
// removed and costs none of them its place.
TEST(CacheIndex, TheOldestFilesGoWhenItGrowsTooLarge) {
  Folder folder;
  std::string list;
  for (int i = 0; i < 5; ++i) {
    folder.Put(std::to_string(i), 200, i * 100);
    list += R"({"link":")" + std::to_string(i) + R"(","clientName":")" + std::to_string(i) + "\"}\n";
  }
  Files::Write(folder.path + "objects.json", list);
  folder.Put("half.7-1.aside", 500);                     // when the program was killed
  EXPECT_EQ(CacheIndex(folder.path, 1000).Count(), 5u);  // as large as it may be
  EXPECT_FALSE(Files::Exists(folder.path + "half.7-1.aside"));
  // One byte more makes 1001 and starts the clearing. One file less would do, at 801, yet the two
  // oldest go, with ages 400 and 300, and their lines leave the list on the disk as well.
  folder.Put("5", 1);
  CacheIndex index(folder.path, 1000);
  EXPECT_EQ(index.Count(), 3u);
  EXPECT_EQ(index.FileOf("4") + index.FileOf("3"), "");
  EXPECT_EQ(index.FileOf("0"), folder.path + "0");
  EXPECT_EQ(folder.List().find("\"4\""), std::string::npos);
}

TEST(CacheSystem, NamesAndSizes) {
  EXPECT_EQ(CacheSystem::CacheName("abc"), "a9993e364706816aba3e2571");
  // The unit is chosen before rounding: one byte below a megabyte is 1023.999 KB and is written as
  // 1024 KB.
  EXPECT_EQ(CacheSystem::ReadableBytes(1048575), "1024 KB");
  EXPECT_EQ(CacheSystem::ReadableBytes(1048576), "1.0 MB");
  EXPECT_EQ(CacheSystem::PerSecond(0), "");
  EXPECT_EQ(CacheSystem::PerSecond(2 << 20), "2.00 MB/s");
}

// wrong is the reason expected, empty where the answer is accepted. The extension ends before ? or
// #, the type is compared without regard to case, and glT is one letter short of what a binary
// glTF begins with.
TEST(CacheSystem, TellsFilesFromPages) {
  struct {
    const char *link, *type, *body, *wrong;
  } cases[] = {
      {"http://a/chair.GLB?v=2", "model/gltf-binary", "glTF...", ""},
      {"http://a/chair.glb#2", "application/octet-stream", "glT", "something that is not a glTF binary"},
      {"http://a/chair.png", "TEXT/HTML; charset=utf-8", "<html>", "an HTML page"},
      {"http://a/page.html", "text/html; charset=utf-8", "<html>", ""},
      {"http://a/page.png/", "image/png", "", ""},
  };
  for (const auto& it : cases)
    EXPECT_EQ(CacheSystem::NotTheFile(it.link, it.type, CacheSystem::Head(it.body)), it.wrong) << it.link;
}

// The page under a .glb link isn't found afterwards, but the same text under .png is. Empty
// content is refused by Keep itself.
TEST_F(CacheSystemTest, ACopyThatHoldsAnErrorPageIsDropped) {
  files_.Keep("x.glb", "<html>");
  files_.Keep("y.png", "<html>");
  EXPECT_FALSE(files_.Keep("z.png", ""));
  EXPECT_EQ(files_.isFileExists("x.glb"), "");
  EXPECT_NE(files_.isFileExists("y.png"), "");
}
