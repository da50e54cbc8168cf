#pragma once
#include <functional>
#include <map>

#include "base/Task.h"
#include "headsets/bridge/AdbServer.h"
#include "headsets/trainer/SessionReport.h"
#include "headsets/trainer/TrainerLine.h"

namespace Quelt::HeadsetHub {

// One headset as its trainer knows it, however many ways lead to it.
struct GroupHeadset final : Object {
  int number = 0;  // by which the trainer calls it
  std::string id;  // its hub's; empty until Quelt answers there
  std::string name, model;
  std::vector<std::string> ways;  // what the bridge calls it: by cable, by network
  StatusProbe::Result probe;
  std::shared_ptr<TrainerLine> line;
  Json status;  // as it last said
  double heard = -1e9;
  bool open = false;         // the line is sealed: it obeys
  std::optional<bool> worn;  // as far as known
  std::string refused;       // why its line isn't open
  std::string code;          // that its wearer saw when it was paired last

  std::string Title() const;                              // "2 Visor 7"
  bool Known() const { return open && !status.empty(); }  // it obeys, and has said how things are
  std::string NotSignedIn() const;                        // why nobody is; empty: somebody is signed in
  // Its program's own pictures; none: nobody watches any more. Goes on when the line comes back.
  void Watch(TrainerLine::PictureTaker taker);
  void SetMirrored(bool mirrored);  // somebody sees its display, and the wearer shall know
  void TellWhatIsWatched();
  void LoseLine(const std::string& why);

 private:
  TrainerLine::PictureTaker pictures_;
  bool mirrored_ = false;
};

// The headsets that a trainer leads. Finds them through the debug bridge, keeps a line to each that is paired, gives
// orders and says who didn't follow them. Lives on the main thread; call Update many times a second.
class HeadsetGroup final : public Object {
 public:
  static constexpr double SilentAfter = 3;  // seconds after which a status says nothing any more
  using Headsets = std::vector<Own<GroupHeadset>>;
  struct Setup {
    std::string id, name;                     // of the trainer's device, and who they are
    std::map<std::string, std::string> keys;  // by the headset's id
    std::function<void(const std::string& headset, const std::string& key)> keep;
    std::map<std::string, int> numbers;  // by which they were called before, by the headset's id
    std::function<void(const std::string& headset, int number)> keepNumber;
    AdbServer bridge;
    std::string reportFile;  // a table that is written every minute; empty: none
    std::vector<std::string> reportColumns{SessionReport::Columns.begin(), SessionReport::Columns.end()};
    std::string language;
    std::function<double()> clock = NetLoop::Now;
    std::function<Moment()> date = Dates::Now;
  };
  explicit HeadsetGroup(Setup setup);
  ~HeadsetGroup() override;
  void Update();

  const Headsets& headsets() const { return headsets_; }
  const std::string& problem() const { return problem_; }  // why none can be found
  const Setup& setup() const { return setup_; }
  NetLoop& loop() { return loop_; }
  bool Searched() const;  // it is known which headsets are here, and whether they obey
  double Now() const { return setup_.clock(); }
  SessionReport Report() const;  // that has ended now
  std::string ReportTable() const;
  bool WriteReport();

  // Returns what went wrong, or an empty text.
  Task<std::string> Pair(Own<GroupHeadset> headset);

  // Gives an order to all of them, and waits until each has followed it. Answers those who haven't after that time.
  // `check` says what is wrong with a headset, or nothing. Who refuses isn't waited for.
  struct Missing {
    std::string headset, why;
  };
  using Check = std::function<std::string(const GroupHeadset& headset)>;
  Task<std::vector<Missing>> Order(Headsets who, Json order, Check check, double seconds);
  Task<std::vector<Missing>> Join(Headsets who, int64_t scene, bool together, double seconds = 60);

  struct Scene {
    int64_t id = 0;
    std::string name, space;
  };
  // The scenes that the wearer of a headset may enter, with this in their names.
  Task<Reading<std::vector<Scene>>> FindScenes(Own<GroupHeadset> headset, std::string part);

  Task<bool> Until(std::function<bool()> holds, double seconds);  // false: it took too long

 private:
  Task<> Look();
  Task<> Approach(std::string serial);
  Task<> Probe(Own<GroupHeadset> headset);
  Task<std::shared_ptr<TrainerLine>> Call(std::string serial);
  void Keep(GroupHeadset& headset, std::shared_ptr<TrainerLine> line);
  void Hear(GroupHeadset& headset);
  void SetWays(const std::vector<AdbDeviceEntry>& devices);
  Own<GroupHeadset> Find(const std::string& serial) const;
  Own<GroupHeadset> Recognise(const std::string& serial, const TrainerLine::News& hello);
  std::string WhyMissing(const GroupHeadset& headset, double since, const Check& check) const;
  void Track();
  int FreeNumber() const;

  const Setup setup_;
  NetLoop loop_{"trainer"};
  std::map<std::string, std::string> keys_;
  std::map<std::string, int> numbers_;
  Headsets headsets_;
  struct Wait {
    std::function<bool()> holds;
    double until;
    TaskSource<bool> done;
  };
  std::vector<Wait> waits_;
  std::map<std::string, double> tried_;  // ways, and when we last went there
  double looked_ = -1e9, probed_ = -1e9, pinged_ = -1e9, tracked_ = -1e9, written_;
  bool looking_ = false;
  std::string problem_;
  int approaching_ = 0;
  SessionReport report_;
  std::optional<Moment> trackedAt_;
};

}  // namespace Quelt::HeadsetHub
