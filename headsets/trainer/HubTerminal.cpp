#include "headsets/trainer/HubTerminal.h"

#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <cstdio>

#include "base/Text.h"
#include "base/Workers.h"

namespace Quelt::HeadsetHub {

namespace {

constexpr double LongestWait = 600;  // seconds, for what somebody has typed before

// The first word goes, the rest stays.
std::string TakeWord(std::string& line) {
  const size_t end = std::min(line.find(' '), line.size());
  std::string word = line.substr(0, end);
  line = Text::Trim(line.substr(end));
  return word;
}

}  // namespace

std::string HubTerminal::Harmless(std::string text) {
  text = Text::Repaired(std::move(text));
  for (size_t i = 0; i < text.size(); ++i) {
    const auto one = static_cast<uint8_t>(text[i]);
    if (one < 0x20 || one == 0x7F) text[i] = ' ';
    if (one == 0xC2 && static_cast<uint8_t>(text[i + 1]) < 0xA0) text.replace(i, 2, " ");  // U+0080 to U+009F
  }
  return text;
}

void HubTerminal::Print(const std::string& line) {
  std::printf("%s\n", Harmless(line).c_str());
  std::fflush(stdout);
}

std::span<const HubTerminal::Command> HubTerminal::Commands() {
  using T = HubTerminal;
  static constexpr Command all[] = {
      {"list", "", "all headsets: battery, who wears them, where they are", &T::List, false},
      {"connect", "ADDRESS", "a headset in the network, such as 192.168.1.23:5555", &T::Connect, false, true},
      {"pair", "WHO", "so that they obey this machine", &T::Pair, true, true},
      {"signin", "WHO NAME", "asks for the password", &T::SignIn, true, true},
      {"scenes", "WHO [PART]", "where they may go, or only what has this in its name", &T::Scenes},
      {"join", "WHO SCENE [alone]", "its number or name; a room holds 20, so go there before them", &T::Join},
      {"lounge", "WHO", "back to where they choose a space", &T::Lounge},
      {"pause", "WHO [WORDS]", "they see nothing but these words", &T::Pause},
      {"resume", "WHO", "and go on", &T::Resume},
      {"recentre", "WHO", "where they look now is ahead", &T::Recentre},
      {"quality", "WHO low|medium|high|auto", "of what they see", &T::Quality},
      {"cast", "ONE", "watch what somebody sees in Quelt", &T::Cast},
      {"mirror", "ONE", "watch all that the display shows", &T::Mirror},
      {"film", "ONE [FILE]", "film what is watched, or the cast", &T::Film},
      {"stop", "", "watching and filming", &T::Stop, false},
      {"volume", "WHO PERCENT", "of films and sounds", &T::Volume},
      {"start", "WHO", "opens Quelt there", &T::Start, true, true},
      {"install", "WHO FILE", "an app from this machine", &T::Install, true, true},
      {"off", "WHO", "switches them off", &T::Off},
      {"report", "[FILE]", "who was connected and worn how long, as a table and as PDF", &T::WriteReport, false},
      {"wait", "SECONDS", "before the next line", &T::Wait, false, true},
      {"help", "", "", &T::Help, false},
      {"quit", "", "", &T::Quit, false}};
  return all;
}

// Who types may give an order while another one is on its way. A file of orders goes line by line.
void HubTerminal::Run() {
  const bool typed = isatty(0);
  Print("Leads headsets. WHO is all, a number of the list, or several: 1,3. \"help\" shows everything.");
  while (!leaving_) {
    ReadInput();
    Workers::Deliver();
    group_.Update();
    VideoPicture picture;
    if (watch_ && watch_->Take(picture) && outside_.show) outside_.show(picture, watched_->Title());
    if (watch_ && outside_.closed && outside_.closed()) Stop({}, "").Forget();
    std::erase_if(running_, [](const Running& one) { return one.task.Done(); });
    if (std::ranges::count(running_, asksSecret_, &Running::number) == 0) asksSecret_ = 0;
    if (asksSecret_ || (!typed && !running_.empty())) continue;
    if (running_.empty() && watch_ && watch_->Over()) {
      Print(watched_->Title() + " no longer shows its display");
      Stop({}, "").Forget();
    }
    if (!lines_.empty()) {
      const std::string line = std::move(lines_.front());
      lines_.pop_front();
      running_.push_back({.number = ++orders_});
      running_.back().task = Obey(line, orders_);
    } else if (ended_ && running_.empty()) {
      leaving_ = true;
    }
  }
  Stop({}, "").Forget();
  if (group_.Report().Headsets().empty()) return;
  const std::string& file = group_.setup().reportFile;
  Print((group_.WriteReport() ? "The report is in " : "The report could not be written: ") + file);
}

// Waits for a moment, so that nothing spins.
void HubTerminal::ReadInput() {
  pollfd input{0, POLLIN, 0};
  if (poll(&input, ended_ ? 0 : 1, 5) <= 0) return;
  char part[4096];
  const ssize_t length = read(0, part, sizeof part);
  if (length <= 0) {
    if (!typed_.empty()) lines_.push_back(Text::Repaired(std::exchange(typed_, {})));  // not ended by a break
    ended_ = true;
    return;
  }
  typed_.append(part, static_cast<size_t>(length));
  for (size_t end; (end = typed_.find('\n')) != std::string::npos; typed_.erase(0, end + 1)) {
    lines_.push_back(Text::Repaired(typed_.substr(0, end)));
  }
}

void HubTerminal::AskSecret(bool asks) {
  termios look;
  if (tcgetattr(0, &look) != 0) return;
  look.c_lflag = asks ? look.c_lflag & ~static_cast<tcflag_t>(ECHO) : look.c_lflag | ECHO;
  tcsetattr(0, TCSANOW, &look);
}

HubTerminal::Running& HubTerminal::Order(int number) { return *std::ranges::find(running_, number, &Running::number); }

bool HubTerminal::HeldUp(int number, std::string_view who) const {
  const HeadsetGroup::Headsets chosen = Choose(who);
  return std::ranges::any_of(running_, [&](const Running& one) {
    if (one.number >= number || !one.prepares || one.task.Done()) return false;
    return one.who.empty() ||
           std::ranges::any_of(one.who, [&](const auto& headset) { return std::ranges::count(chosen, headset) > 0; });
  });
}

Task<> HubTerminal::Obey(std::string line, int number) {
  line = Text::Trim(line);
  if (line.empty()) co_return;
  const std::string name = TakeWord(line);
  const auto commands = Commands();
  const auto command = std::ranges::find(commands, name, &Command::name);
  if (command == commands.end()) {
    Print("\"" + name + "\" is no command: try help");
    co_return;
  }
  Order(number).prepares = command->prepares;
  if (command->run == &HubTerminal::SignIn) asksSecret_ = number;
  HeadsetGroup::Headsets who;
  if (command->needsHeadsets) {
    // Right after the start nobody has been found yet.
    co_await group_.Until([this] { return group_.Searched(); }, 10);
    std::string words = TakeWord(line);
    while (words.ends_with(',') && !line.empty()) words += TakeWord(line);  // "1, 3"
    co_await group_.Until([this, number, words] { return !HeldUp(number, words); }, LongestWait);
    who = Order(number).who = Choose(words);
    if (group_.headsets().empty()) {
      Print(std::string(group_.problem().empty() ? NoneHere : group_.problem()));
      co_return;
    }
    if (who.empty()) {
      Print(std::string(command->name) + " " + std::string(command->rest) + ": list shows the headsets");
      co_return;
    }
  }
  try {
    co_await (this->*command->run)(std::move(who), std::move(line));
  } catch (const std::invalid_argument& wrong) {
    Print(wrong.what());
  }
}

HeadsetGroup::Headsets HubTerminal::Choose(std::string_view words) const {
  if (words == "all") return group_.headsets();
  HeadsetGroup::Headsets chosen;
  for (const std::string& word : Text::Split(words, ",")) {
    for (const auto& headset : group_.headsets()) {
      if (std::to_string(headset->number) == word) chosen.push_back(headset);
    }
  }
  return chosen;
}

void HubTerminal::Report(std::string_view order, const std::vector<HeadsetGroup::Missing>& missing, size_t all) {
  Print(std::string(order) + ": " + std::to_string(all - missing.size()) + " of " + std::to_string(all) + " did it");
  for (const auto& one : missing) Print("  not " + one.headset + ": " + one.why);
}

}  // namespace Quelt::HeadsetHub
