/*
 * Drives scene loading, content downloads and the diagnostic helpers beside them on a simulated
 * stage, whose time the tests move on with Run and Frame. Many checks read the log: a LogListener
 * gathers the entries of one tag, and Take hands them over and empties the buffer, so an
 * expectation covers what was said since the last Take. Loads collects what the callbacks tell,
 * and SlowContent plays a remote catalogue whose transfer a test feeds, fails or completes by
 * hand. Scenes have to be registered before one can be opened by name, so AddScenes is given to
 * the Stage itself.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltHitchRecorder.h"
#include "app/interface/cover/QueltLoadTrace.h"
#include "base/Numbers.h"
#include "tests/support/engine/Stage.h"

namespace {

// Notes what the log says with one of the tags.
struct LogListener : Object {
  std::string tag, heard;
  explicit LogListener(std::string tag) : tag(std::move(tag)) { Log::heard().Listen(this, &LogListener::Hear); }
  void Hear(Log::Level, std::string_view line) {
    // The tag is cut off at the start of an entry, and a newline parts the entries, so the
    // expected texts below contain neither tag nor time of day.
    if (line.starts_with(tag)) heard += std::string(line.substr(tag.size())) + "\n";
  }
  std::string Take() { return std::exchange(heard, ""); }
};

// size is -1 until DownloadSize answers, because 0 would be a possible answer. Each reason ends
// with a newline, so two failures can't pass for one.
struct Loads : Object {
  int opened = 0;
  int64_t size = -1;
  std::string problem, progress;
  void OnOpened() { ++opened; }
  void OnFailed(const std::string& reason) { problem += reason + "\n"; }
};

// All scenes but Dark get a node tagged MainCamera with a Camera on it. Dark has none, which lets
// a test see how long the loading cover waits.
void AddScenes(Start& start) {
  StartQuelt(start);
  start.Loaded([] {
    auto withCamera = [](Scene& scene) {
      Node& eye = scene.Add("Eye");
      eye.tag = "MainCamera";
      eye.Add<Camera>();
    };
    for (const char* name : {"StartScene", "HomeScene", "GeneralScene", "Other"}) Scenes::Add(name, withCamera);
    Scenes::Add("Dark", [](Scene& scene) { scene.Add("Thing"); });
  });
}

// Content elsewhere, whose bundle arrives byte by byte as the test wishes.
struct SlowContent final : Catalogue {
  TaskSource<> arrival;
  Action<int64_t> came;
  int requests = 0;
  bool here = false;
  bool Has(std::string_view key) const override { return key == "Voice"; }
  std::vector<std::string> Labelled(std::string_view) const override { return {}; }
  std::vector<Bundle> Missing(std::string_view) const override {
    return here ? std::vector<Bundle>{} : std::vector<Bundle>{{"voice", "1", 1000}};
  }
  // Each request gets a fresh TaskSource, so a test must wait until the request it means has
  // begun: an earlier Complete or Fail would go to the source of the one before. here turns true
  // only behind the wait, and from then on Missing has nothing to report.
  Task<> Download(Bundle, Action<int64_t> tell, Cancel cancel) override {
    ++requests;
    came = tell;
    arrival = TaskSource<>();
    co_await arrival.task().Until(cancel);
    here = true;
  }
  Task<Own<Object>> Load(std::string, const std::type_info*) override { co_return nullptr; }
};

}  // namespace

// One scene load at a time: a second request is turned down through its failure callback and the
// log, and the first goes on. opened is 1 because the refused request never calls OnOpened.
TEST(BundleLoader, OpensOneSceneAtATimeUnderTheCover) {
  Stage stage(AddScenes, "StartScene");
  LogListener log("[BundleLoader] ");
  auto loads = Make<Loads>();
  BundleLoader& loader = *BundleLoader::Instance.Get();
  Node& visitor = Scenes::Active().Add("Old");
  // Turns false when the node is destroyed, so it tells later whether Old went away with its
  // scene.
  Ref<Node> old(visitor);
  loader.LoadScene("GeneralScene", {loads.Get(), &Loads::OnOpened});
  EXPECT_TRUE(loader.IsLoading && PersistentLoadingCamera::CoverUp());
  loader.LoadScene("HomeScene", {loads.Get(), &Loads::OnOpened}, SceneMode::Alone, {loads.Get(), &Loads::OnFailed});
  EXPECT_EQ(std::exchange(loads->problem, ""), "Another scene is loading.\n");
  EXPECT_EQ(log.Take(), "'HomeScene' was asked for while another scene is loading; ignored.\n");
  // Added after the load was asked for. It must end up in GeneralScene and not be unloaded as Old
  // is.
  Node& made = Scenes::Active().Add("Made meanwhile");
  stage.Run(0.05);
  EXPECT_EQ(loads->opened, 1);
  EXPECT_FALSE(loader.IsLoading);
  EXPECT_FALSE(old);
  EXPECT_EQ(made.scene().name, "GeneralScene");
  stage.Run(0.1);
  EXPECT_FALSE(PersistentLoadingCamera::CoverUp());  // the scene has a camera

  // A load that fails leaves the current scene alone. IsLoading has to be off again, too, or every
  // later load would be refused.
  loader.LoadScene("Nowhere", {}, SceneMode::Alone, {loads.Get(), &Loads::OnFailed});
  stage.Run(0.05);
  EXPECT_EQ(loads->problem, "There is no scene of that name.\n");
  EXPECT_FALSE(loader.IsLoading);
  EXPECT_TRUE(stage.Has("Made meanwhile"));
}

// The gate gets a callable and may hold on to it; the scene takes over when that is called, and 3
// s without a call leave StartScene active. KeptScenes names scenes that outlast the change, so
// StartScene can still be found once Other is active.
TEST(BundleLoader, AGateDecidesWhenASceneTakesOver) {
  Stage stage(AddScenes, "StartScene");
  BundleLoader::Activate activate;
  BundleLoader::SceneActivationGate = [&](BundleLoader::Activate ready) { activate = std::move(ready); };
  BundleLoader::KeptScenes->insert("StartScene");
  BundleLoader::Instance->LoadScene("Other");
  stage.Run(3);
  ASSERT_TRUE(activate);
  EXPECT_EQ(Scenes::Active().name, "StartScene");
  activate().Forget();
  stage.Run(0.05);
  EXPECT_EQ(Scenes::Active().name, "Other");
  EXPECT_TRUE(Scenes::Named("StartScene"));
  activate = nullptr;
}

// Dark never offers a camera, so the cover gives up by time: it is still there after 9.9 s and
// gone after 10.2 s.
TEST(PersistentLoadingCamera, WaitsForACameraButNotForEver) {
  Stage stage(AddScenes, "StartScene");
  BundleLoader::Instance->LoadScene("Dark");
  stage.Run(9.9);
  EXPECT_TRUE(PersistentLoadingCamera::CoverUp());
  stage.Run(0.3);
  EXPECT_FALSE(PersistentLoadingCamera::CoverUp());
  // With this flag the cover still counts as up during the load, but its own camera is off.
  PersistentLoadingCamera::SuppressCamera = true;
  BundleLoader::Instance->LoadScene("StartScene");
  EXPECT_TRUE(PersistentLoadingCamera::CoverUp());
  EXPECT_FALSE(PersistentLoadingCamera::Instance->loadingCamera->enabled());
  stage.Run(0.05);
  EXPECT_FALSE(PersistentLoadingCamera::CoverUp());  // that scene covers itself
}

// Follows a download through a stall and a failure to success with the third request. The caller
// hears nothing of the two retries: at the end problem is empty and opened is 1.
TEST(BundleLoader, BringsWhatIsMissingAndTriesAgain) {
  Stage stage(AddScenes, "StartScene");
  auto far = Make<SlowContent>();
  Contents::Add(far);
  LogListener log("[BundleLoader] ");
  auto loads = Make<Loads>();
  BundleLoader& loader = *BundleLoader::Instance.Get();
  auto bring = [&] {
    return loader.Download({"Voice"},
                           {loads.Get(),
                            [loads = loads.Get()](int64_t all, float percent) {
                              loads->progress = std::to_string(all) + " " + Numbers::Plain(percent);
                            }},
                           {loads.Get(), &Loads::OnOpened}, {loads.Get(), &Loads::OnFailed});
  };
  // The same label twice is counted once: 1000 bytes, not 2000.
  loader.DownloadSize({"Voice", "Voice"}, {loads.Get(), [loads = loads.Get()](int64_t bytes) { loads->size = bytes; }});
  stage.Run(0.05);
  EXPECT_EQ(loads->size, 1000);

  Own<DownloadTicket> ticket = bring();
  stage.Run(0.05);
  // 250 of 1000 bytes make 25 percent. The silence after it lasts 19 s, which is still allowed,
  // and then 20.2 s, which is not.
  far->came(250);
  stage.Run(19);
  EXPECT_EQ(loads->progress, "1000 25");
  stage.Run(1.2);  // nothing for 20 s: stopped, and begun anew 2 s later
  EXPECT_EQ(log.Take(),
            "Download stalled (nothing for 20 s); stopping it.\nDownload stalled; trying again (1 of 2).\n");
  stage.Run(2.1);
  EXPECT_EQ(far->requests, 2);
  // Only the first line of this text goes into the log.
  far->arrival.Fail(std::make_exception_ptr(std::runtime_error("503 Busy\nfor a while")));
  stage.Run(4.2);
  EXPECT_EQ(log.Take(), "Download failed (503 Busy); trying again (2 of 2).\n");
  EXPECT_EQ(far->requests, 3);
  far->arrival.Complete();
  stage.Run(0.05);
  EXPECT_EQ(loads->opened, 1);
  EXPECT_TRUE(ticket->Finished);

  // Counts as missing again, or there would be no request to cancel.
  far->here = false;
  ticket = bring();
  stage.Run(0.05);
  // The second Cancel changes nothing: the log holds one stop and one end. A cancelled download
  // calls neither OnOpened nor OnFailed.
  ticket->Cancel();
  ticket->Cancel();
  stage.Run(0.05);
  EXPECT_EQ(log.Take(),
            "Download cancelled; stopping 1 bundle request(s).\nCancelled download ended (1 request(s) aborted).\n");
  EXPECT_EQ(loads->opened, 1);
  EXPECT_EQ(loads->problem, "");
}

// An empty reason gets a sentence of its own, a longer text ends at its first line break, and 300
// characters become 220 and three dots.
TEST(BundleLoader, SaysFailuresInAFewWords) {
  EXPECT_EQ(BundleLoader::DescribeFailure(""), "The connection to the content server was lost.");
  EXPECT_EQ(BundleLoader::DescribeFailure("no\nway"), "no");
  EXPECT_EQ(BundleLoader::DescribeFailure(std::string(300, 'a')), std::string(220, 'a') + "...");
}

// Mark is silent while no clock runs, Note needs none, and Continue starts one if necessary. A
// line gives the time since the start and since the step before: 1.5 + 29.5 = 31.0. After a pause
// of 29.5 s the same clock goes on; after 30.1 s Continue begins a new one at 0.0.
TEST(QueltEntryClock, WritesTheStepsOfAnEntry) {
  Stage stage;
  LogListener log("[Entry] ");
  QueltEntryClock::Mark("too early");
  QueltEntryClock::Note("by the way");
  QueltEntryClock::Continue("entering");
  stage.Run(1.5);
  QueltEntryClock::Mark("files");
  stage.Run(29.5);
  QueltEntryClock::Continue("more");
  stage.Run(30.1);
  QueltEntryClock::Continue("afresh");
  QueltEntryClock::End("done");
  EXPECT_EQ(
      log.Take(),
      "by the way\n0.0 s: entering\n1.5 s (+1.5): files\n31.0 s (+29.5): more\n0.0 s: afresh\n0.0 s (+0.0): done\n");
  EXPECT_FALSE(QueltEntryClock::Running());
}

// A frame over 50 ms gets a line with the time at which it began: 0.05 s is written as 0.1, and
// 0.05 + 0.3 = 0.35 as 0.4. The first frame lasts exactly 50 ms and doesn't count.
TEST(QueltHitchRecorder, SaysWhatHappenedInLongFrames) {
  Stage stage;
  LogListener log("[Hitch] ");
  QueltHitchRecorder::Begin("the list");
  stage.Frame(0.05);
  QueltHitchRecorder::Mark("search");
  QueltHitchRecorder::Mark("pictures");
  // Of each entry the first line is quoted, and of the five entries three; the other two are only
  // counted.
  for (int i = 1; i <= 5; ++i) Log::Info("line " + std::to_string(i) + "\nand more");
  stage.Frame(0.3);
  EXPECT_EQ(log.Take(), "+0.1 s: 300 ms | search; pictures | log: line 1 / line 2 / line 3 (+2 more)\n");
  stage.Frame(0.2);
  EXPECT_EQ(log.Take(),
            "+0.4 s: 200 ms | nothing marked (rendering, garbage collection, or a system without a mark)\n");
  // After 60 s the recorder sums up and stops by itself; 300 and 200 ms make the 0.5 s.
  stage.Run(60);
  EXPECT_EQ(log.Take(), "First 60 s of the list: 2 frames over 50 ms, worst 300 ms, 0.5 s in all.\n");
  EXPECT_FALSE(QueltHitchRecorder::Watching());

  QueltHitchRecorder::Begin("a slow machine");
  // All 100 frames are too long, but no more than 10 lines are written.
  for (int i = 0; i < 100; ++i) stage.Frame(0.06);
  EXPECT_EQ(std::ranges::count(log.Take(), '\n'), 10) << "other lines would drown";
}

TEST(QueltLoadTrace, AddsUpStepsAndScenes) {
  Stage stage(AddScenes, "StartScene");
  LogListener log("[TRACE] ");
  // Nothing is recorded before Begin, so this step must be absent from the report at the end.
  QueltLoadTrace::Add("early", 5000);
  QueltLoadTrace::Report("Nothing yet");
  QueltLoadTrace::Begin();
  QueltLoadTrace::Add("models", 1500);
  // Both calls share one row, 2 x and 3.0 s. The wall time still begins with 0. because these
  // durations are stated by the caller and didn't pass.
  QueltLoadTrace::Add("models", 1500);
  { auto step = QueltLoadTrace::Step("quick"); }
  BundleLoader::Instance->LoadScene("Other");
  stage.Run(0.1);
  log.Take();
  QueltLoadTrace::Report("Entered");
  std::string report = log.Take();
  EXPECT_TRUE(report.starts_with("Entered — 0.")) << report;
  // The report is one log entry with many lines. The listener cuts the tag off the first line
  // only, hence the tag within the text looked for.
  EXPECT_NE(report.find("wall\n[TRACE]   models                            2 x        3.0s\n"), std::string::npos)
      << report;
  for (const char* part : {"scene: Other", "unload: StartScene", "quick"})
    EXPECT_NE(report.find(part), std::string::npos) << part;
  EXPECT_EQ(report.find("early"), std::string::npos);
}
