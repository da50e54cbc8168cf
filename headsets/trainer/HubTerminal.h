#pragma once
#include <deque>
#include <functional>
#include <list>

#include "headsets/trainer/HeadsetWatch.h"

namespace Quelt::HeadsetHub {

// Leads a group of headsets from a terminal: reads a line, does what it says, and prints what came of it.
class HubTerminal final : public Object {
 public:
  // Functions that the program around the terminal provides.
  struct Outside {
    std::function<void(const VideoPicture& picture, const std::string& title)> show;  // in a window
    std::function<bool()> closed;                                                     // that window
    std::function<bool()> display;                             // whether there is one for it; none: yes
    std::function<std::string(const std::string& key)> words;  // for a key of the program's texts
    std::function<bool(const SessionReport& report, const std::string& file)> paper;  // as PDF
    std::string folder;                                                               // for films and reports
  };
  HubTerminal(HeadsetGroup& group, Outside outside) : group_(group), outside_(std::move(outside)) {}
  void Run();  // until who types leaves, or their input has ended and everything is done
  // Texts from headsets may hold control characters that a terminal obeys. They become spaces.
  static std::string Harmless(std::string text);

 private:
  static constexpr std::string_view NoneHere =
      "No headset is here. Plug one in, or connect to one in the network; ./run --device headset plays one.";
  static void Print(const std::string& line);
  struct Command {
    std::string_view name, rest, about;
    Task<> (HubTerminal::*run)(HeadsetGroup::Headsets who, std::string rest);
    bool needsHeadsets = true;
    bool prepares = false;  // what is typed next for the same headsets waits for it
  };
  struct Running {
    int number = 0;
    bool prepares = false;
    HeadsetGroup::Headsets who;  // none: it concerns all, or isn't known yet
    Task<> task;
  };
  static std::span<const Command> Commands();
  void ReadInput();
  static void AskSecret(bool asks);  // what is typed now is not shown
  Task<> Obey(std::string line, int number);
  Running& Order(int number);
  bool HeldUp(int number, std::string_view who) const;  // by an earlier one that prepares the same headsets
  HeadsetGroup::Headsets Choose(std::string_view words) const;
  // `order`: its name, since several may be on their way.
  void Report(std::string_view order, const std::vector<HeadsetGroup::Missing>& missing, size_t all);
  Task<> Give(std::string_view name, HeadsetGroup::Headsets who, Json order, HeadsetGroup::Check check,
              double seconds = 6);
  // Runs a command in the shell of each. `right` tells by what it prints whether that worked.
  Task<> Shell(std::string_view name, HeadsetGroup::Headsets who, std::string command,
               bool (*right)(const std::string& printed));
  Task<> Watch(HeadsetGroup::Headsets who, HeadsetWatch::Of what, bool toFilm = false);
  void Show(const std::vector<HeadsetGroup::Scene>& scenes);

  Task<> List(HeadsetGroup::Headsets who, std::string rest);
  Task<> Connect(HeadsetGroup::Headsets who, std::string rest);
  Task<> Pair(HeadsetGroup::Headsets who, std::string rest);
  Task<> SignIn(HeadsetGroup::Headsets who, std::string rest);
  Task<> Scenes(HeadsetGroup::Headsets who, std::string rest);
  Task<> Join(HeadsetGroup::Headsets who, std::string rest);
  Task<> Lounge(HeadsetGroup::Headsets who, std::string rest);
  Task<> Pause(HeadsetGroup::Headsets who, std::string rest);
  Task<> Resume(HeadsetGroup::Headsets who, std::string rest);
  Task<> Recentre(HeadsetGroup::Headsets who, std::string rest);
  Task<> Quality(HeadsetGroup::Headsets who, std::string rest);
  Task<> Cast(HeadsetGroup::Headsets who, std::string rest);
  Task<> Mirror(HeadsetGroup::Headsets who, std::string rest);
  Task<> Film(HeadsetGroup::Headsets who, std::string rest);
  Task<> Stop(HeadsetGroup::Headsets who, std::string rest);
  Task<> Volume(HeadsetGroup::Headsets who, std::string rest);
  Task<> Start(HeadsetGroup::Headsets who, std::string rest);
  Task<> Install(HeadsetGroup::Headsets who, std::string rest);
  Task<> Off(HeadsetGroup::Headsets who, std::string rest);
  Task<> WriteReport(HeadsetGroup::Headsets who, std::string rest);
  Task<> Wait(HeadsetGroup::Headsets who, std::string rest);
  Task<> Help(HeadsetGroup::Headsets who, std::string rest);
  Task<> Quit(HeadsetGroup::Headsets who, std::string rest);

  HeadsetGroup& group_;
  const Outside outside_;
  Own<HeadsetWatch> watch_;
  Own<GroupHeadset> watched_;
  std::string typed_;
  std::deque<std::string> lines_;
  std::list<Running> running_;
  int orders_ = 0;      // so far
  int asksSecret_ = 0;  // the order for which the next line is a password
  bool ended_ = false, leaving_ = false;
};

}  // namespace Quelt::HeadsetHub
