/*
 * Carries out what a trainer types at the terminal, with a coroutine for each command that gets
 * the chosen headsets and the rest of the line. Orders go through Give to the group, which waits
 * until each headset's status satisfies a check; commands for the device itself go over the debug
 * bridge on workers. Both collect who didn't follow, and why, for Report. Cast, Mirror, Film and
 * Stop share `watch_` and `watched_`, which may change during any wait and so are looked at again
 * after it.
 */
#include <filesystem>

#include "base/Numbers.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "base/words/Dates.h"
#include "headsets/HubNames.h"
#include "headsets/bridge/ShellCommand.h"
#include "headsets/trainer/HubTerminal.h"

namespace Quelt::HeadsetHub {

using Headsets = HeadsetGroup::Headsets;

namespace {

constexpr size_t MostInRoom = 20;

// A check for Order: an empty text means that the headset has followed. If a pause is wanted and
// the status doesn't say so yet, the answer is "It goes on".
std::string Paused(const GroupHeadset& headset, bool wanted) {
  if (FlagOf(headset.status, "paused") == wanted) return "";
  return wanted ? "It goes on" : "It is still paused";
}

// Goes from the outermost obstacle inwards: without an open line the status tells nothing, and a
// user who is signed in explains a missing sign-in screen better than the last, general answer.
std::string WhyNoSignIn(const GroupHeadset& headset) {
  if (!headset.open) return headset.refused.empty() ? "There is no line to it" : headset.refused;
  if (const std::string user = TextOf(headset.status, "user"); !user.empty()) return user + " is signed in there";
  const std::string why = headset.NotSignedIn();
  return why.empty() ? "It shows no sign-in screen" : why;
}

// Builds one row of the list, such as "2 Visor 7, 80% charging, worn, paused". Without an open
// line it ends early with the reason: "2 Visor 7, 80%: " and then why it was refused.
std::string Line(const GroupHeadset& headset, double now) {
  const Json& status = headset.status;
  std::string line = headset.Title();
  const auto add = [&](const std::string& part) { line += ", " + part; };
  if (headset.probe.Battery.Level >= 0) {
    add(std::to_string(headset.probe.Battery.Level) + "%" + (headset.probe.Battery.Charging ? " charging" : ""));
  }
  if (headset.ways.empty()) add("not connected");
  if (!headset.open) return line + ": " + headset.refused;
  // `heard` starts far in the past, so a headset that has said nothing yet counts as silent too.
  if (now - headset.heard > HeadsetGroup::SilentAfter) add("silent");
  if (headset.worn) add(*headset.worn ? "worn" : "not worn");
  if (FlagOf(status, "terms"))
    add("the terms of use wait for its wearer");
  else if (FlagOf(status, "login"))
    add("nobody signed in");
  if (const std::string user = TextOf(status, "user"); !user.empty()) add(user);
  if (FlagOf(status, "inRoom"))
    add((FlagOf(status, "loading") ? "on the way to " : "in ") + TextOf(status, "scene") + " (" +
        TextOf(status, "space") + ")");
  if (FlagOf(status, "paused")) add("paused");
  return line;
}

}  // namespace

// ---- finding and pairing

Task<> HubTerminal::List(Headsets, std::string) {
  // After ten seconds the list is printed with whatever is known by then.
  co_await group_.Until([this] { return group_.Searched(); }, 10);
  if (!group_.problem().empty()) Print(group_.problem());
  if (group_.headsets().empty()) Print(std::string(NoneHere));
  for (const auto& headset : group_.headsets()) Print(Line(*headset, group_.Now()));
}

Task<> HubTerminal::Connect(Headsets, std::string address) {
  const auto said =
      co_await Workers::Run([bridge = group_.setup().bridge, address] { return bridge.Connect(address); });
  Print(said ? *said : said.why);
}

Task<> HubTerminal::Pair(Headsets who, std::string) {
  std::vector<Task<std::string>> pairings;
  for (const auto& headset : who) {
    // All pairings are collected before the first is awaited, so one slow wearer doesn't hold up
    // the codes of the others. Printing the code here relies on Pair having set it by the time the
    // call returns.
    pairings.push_back(group_.Pair(headset));
    if (!headset->code.empty()) Print("  " + headset->Title() + " shows its wearer " + headset->code);
  }
  std::vector<HeadsetGroup::Missing> missing;
  for (size_t i = 0; i < who.size(); ++i) {
    if (std::string why = co_await pairings[i]; !why.empty()) missing.push_back({who[i]->Title(), std::move(why)});
  }
  Report("pair", missing, who.size());
}

// ---- orders

Task<> HubTerminal::Give(std::string_view name, Headsets who, Json order, HeadsetGroup::Check check, double seconds) {
  // Counted first, because `who` is moved away in the next statement.
  const size_t all = who.size();
  Report(name, co_await group_.Order(std::move(who), std::move(order), std::move(check), seconds), all);
}

Task<> HubTerminal::SignIn(Headsets who, std::string name) {
  if (name.empty()) {
    Print("signin WHO NAME");
    co_return;
  }
  const auto waitsForIt = [](const auto& headset) { return headset->open && FlagOf(headset->status, "login"); };
  std::vector<HeadsetGroup::Missing> missing;
  // Nobody is asked for a password that no headset could use; each one's reason is reported
  // instead.
  if (std::ranges::none_of(who, waitsForIt)) {
    for (const auto& headset : who) missing.push_back({headset->Title(), WhyNoSignIn(*headset)});
    Report("signin", missing, who.size());
    co_return;
  }
  Print("Password of " + name + ":");
  AskSecret(true);
  // The password arrives as the next typed line, in the same queue as others. The wait also ends
  // when the input does, or after two minutes.
  co_await group_.Until([this] { return !lines_.empty() || ended_; }, 120);
  AskSecret(false);
  asksSecret_ = 0;
  if (lines_.empty()) {
    Print("signin: nobody typed a password");
    co_return;
  }
  Json order = {{"t", "quelt.signin"}, {"user", name}, {"pass", lines_.front()}, {"remember", false}};
  // Taken off the queue, so that it isn't read as a command afterwards.
  lines_.pop_front();
  // The sign-in screen going away is what counts as success. While it stays, an error in the
  // status is the reason, put into the terminal's words if it has any.
  const auto check = [words = outside_.words](const GroupHeadset& headset) -> std::string {
    if (!FlagOf(headset.status, "login")) return "";
    const std::string error = TextOf(headset.status, "signInError");
    if (error.empty()) return "It is still signing in";
    return words ? words(error) : error;
  };
  // Others wouldn't even try, and look as if they had.
  Headsets asked;
  for (const auto& headset : who) {
    // Headsets without an open line go along too, and Order says what is wrong with them. Of
    // three, one closed, one at its sign-in screen and one in use, two are asked and the third is
    // reported at once, out of 3 in all.
    if (!headset->open || FlagOf(headset->status, "login"))
      asked.push_back(headset);
    else
      missing.push_back({headset->Title(), WhyNoSignIn(*headset)});
  }
  for (auto& one : co_await group_.Order(asked, std::move(order), check, 20)) missing.push_back(std::move(one));
  Report("signin", missing, who.size());
}

// The number stands first because Join accepts it in place of a name.
void HubTerminal::Show(const std::vector<HeadsetGroup::Scene>& scenes) {
  for (const auto& scene : scenes)
    Print("  " + std::to_string(scene.id) + "  " + scene.name + "  (" + scene.space + ")");
}

Task<> HubTerminal::Scenes(Headsets who, std::string part) {
  // Asks the first headset alone, so `who` must not be empty, and the scenes are those that its
  // wearer may enter.
  const auto scenes = co_await group_.FindScenes(who[0], part);
  if (!scenes) {
    Print("  not " + who[0]->Title() + ": " + scenes.why);
  } else if (scenes->empty()) {
    Print("There is none");
  } else {
    Show(*scenes);
  }
}

Task<> HubTerminal::Join(Headsets who, std::string rest) {
  constexpr std::string_view Alone = " alone";
  // "12 alone" gives the scene "12" and no common room. The space belongs to the ending, so a bare
  // "alone" is looked up as a scene's name.
  const bool alone = rest.ends_with(Alone);
  const std::string wanted = alone ? Text::Trim(rest.substr(0, rest.size() - Alone.size())) : rest;
  if (wanted.empty()) {
    Print("join WHO SCENE [alone]: \"scenes\" shows where they may go");
    co_return;
  }
  // A number is taken as the scene's id without a search, even if a scene has that number in its
  // name. Other text must fit exactly one scene of the first headset; several are listed so that
  // the trainer can choose by number.
  auto scene = Numbers::ParseLong(wanted);
  if (!scene) {
    const auto scenes = co_await group_.FindScenes(who[0], wanted);
    if (!scenes || scenes->size() != 1) {
      Print(!scenes           ? "  not " + who[0]->Title() + ": " + scenes.why
            : scenes->empty() ? "No scene has \"" + wanted + "\" in its name"
                              : "Which one? Take its number:");
      if (scenes) Show(*scenes);
      co_return;
    }
    scene = scenes->front().id;
    Print("They go to " + scenes->front().name);
  }
  const size_t all = who.size();
  if (all >= MostInRoom) Print("A room holds 20 people: the last ones get one of their own");
  Report("join", co_await group_.Join(std::move(who), *scene, !alone), all);
}

Task<> HubTerminal::Lounge(Headsets who, std::string) {
  return Give(
      "lounge", std::move(who), {{"t", "quelt.lounge"}},
      [](const GroupHeadset& one) { return FlagOf(one.status, "inRoom") ? "It is still in its room" : ""; }, 20);
}

Task<> HubTerminal::Pause(Headsets who, std::string words) {
  return Give("pause", std::move(who), {{"t", "quelt.pause"}, {"text", words}},
              [](const GroupHeadset& one) { return Paused(one, true); });
}

Task<> HubTerminal::Resume(Headsets who, std::string) {
  return Give("resume", std::move(who), {{"t", "quelt.resume"}},
              [](const GroupHeadset& one) { return Paused(one, false); });
}

Task<> HubTerminal::Recentre(Headsets who, std::string) {
  // No field of the status is consulted for this, so the check has no objection to make.
  return Give("recentre", std::move(who), {{"t", "quelt.recenter"}}, [](const GroupHeadset&) { return ""; });
}

Task<> HubTerminal::Quality(Headsets who, std::string name) {
  constexpr std::string_view Names[] = {"auto", "low", "medium", "high"};
  const auto* found = std::ranges::find(Names, name);
  if (found == std::end(Names)) {
    Print("quality WHO low|medium|high|auto");
    co_return;
  }
  // The place in the list less one: "auto" becomes -1, "low" 0 and "high" 2. The order of Names
  // therefore matters.
  const int level = static_cast<int>(found - std::begin(Names)) - 1;
  co_await Give("quality", std::move(who), {{"t", "quelt.quality"}, {"level", level}},
                [level](const GroupHeadset& one) {
                  // With "auto" the headset chooses by itself, so there is no level to compare.
                  // Otherwise a status without a quality reads as -1 and doesn't pass for any of 0
                  // to 2.
                  return level < 0 || IntOf(one.status, "quality", -1) == level ? "" : "It kept its own";
                });
}

// ---- watching

Task<> HubTerminal::Watch(Headsets who, HeadsetWatch::Of what, bool toFilm) {
  // Ends what was watched before, and its film with it, even if the new watch is then turned down
  // for want of a display.
  co_await Stop({}, "");
  const bool display = !outside_.display || outside_.display();
  if (!display && !toFilm) {
    Print("There is no display here to show it on. film ONE keeps it in a file");
    co_return;
  }
  watched_ = who[0];
  // Held here as well as in `watch_`, so that it outlives Begin if Stop lets go of it meanwhile.
  // The comparison afterwards keeps an older call from reporting on, or clearing, a newer watch.
  const auto watch = Make<HeadsetWatch>(group_, watched_);
  watch_ = watch;
  const std::string title = watched_->Title();
  const std::string why = co_await watch->Begin(what);
  if (!(watch_ == watch)) co_return;  // stopped meanwhile, or another one is watched
  Print(!why.empty() ? why
        : display    ? "You see what " + title + " sees, and who wears it knows"
                     : "Who wears " + title + " knows that somebody watches");
  // Lets go of a watch that didn't begin, which also ends the wait in Film.
  if (!why.empty()) watch_ = nullptr;
}

Task<> HubTerminal::Cast(Headsets who, std::string) { return Watch(std::move(who), HeadsetWatch::Of::Program); }
Task<> HubTerminal::Mirror(Headsets who, std::string) { return Watch(std::move(who), HeadsetWatch::Of::Display); }

Task<> HubTerminal::Film(Headsets who, std::string file) {
  // A watch of the same headset is kept, whichever kind it is: after Mirror the flattened display
  // is filmed, otherwise the program's own pictures.
  if (!watch_ || !(watched_ == who[0])) co_await Watch(who, HeadsetWatch::Of::Program, true);
  // The watch may have been started by another command that is still beginning, so its first
  // picture is awaited here too.
  co_await group_.Until([this] { return !watch_ || watch_->Begun(); }, 40);
  if (!watch_ || !(watched_ == who[0])) co_return;  // another one is watched by now
  const std::string usual = "/headset-" + Dates::FormatLocal(Dates::Now(), "yyyyMMdd-HHmmss") + ".mp4";
  const std::string path = file.empty() ? outside_.folder + usual : file;
  watch_->Film(path);
  Print("Filming into " + path + " until you type stop");
}

Task<> HubTerminal::Stop(Headsets, std::string) {
  if (!watch_) co_return;
  // Asked before EndFilm, which takes the recorder away. Otherwise a film without files would look
  // the same as no film at all.
  const bool filmed = watch_->Filming();
  const HeadsetWatch::Filmed film = watch_->EndFilm();
  if (filmed && film.files.empty()) Print("No picture came that could begin a film");
  // Clears `watch_` before stopping, which tells a Watch that still awaits Begin that it has been
  // replaced.
  std::exchange(watch_, nullptr)->Stop();
  if (outside_.show) outside_.show({}, "");
  if (!film.problem.empty()) Print(film.problem);
  for (const std::string& file : film.files) Print("The film is in " + file);
}

// ---- the headsets themselves

Task<> HubTerminal::Shell(std::string_view name, Headsets who, std::string command,
                          bool (*right)(const std::string& printed)) {
  std::vector<Task<Reading<std::string>>> answers;
  for (const auto& headset : who) {
    // Every command is handed out before the first answer is awaited, so the headsets needn't wait
    // for each other. Answers are still read in the order of `who`, which keeps each beside its
    // headset.
    answers.push_back(Workers::Run([bridge = group_.setup().bridge, ways = headset->ways, command] {
      return ways.empty() ? Reading<std::string>::Failed("It is not connected") : bridge.Shell(ways[0], command);
    }));
  }
  std::vector<HeadsetGroup::Missing> missing;
  for (size_t i = 0; i < who.size(); ++i) {
    const Reading<std::string> printed = co_await answers[i];
    // A command that ran can still have failed, so `right` judges by what it printed. If it
    // objects, that text becomes the reason; if the command couldn't run, the bridge's own reason
    // does.
    if (printed && right(*printed)) continue;
    missing.push_back({who[i]->Title(), printed ? Text::Trim(*printed) : printed.why});
  }
  Report(name, missing, who.size());
}

Task<> HubTerminal::Volume(Headsets who, std::string rest) {
  const auto percent = Numbers::ParseInt(rest);
  if (!percent || *percent < 0 || *percent > 100) {
    Print("volume WHO PERCENT");
    co_return;
  }
  std::vector<HeadsetGroup::Missing> missing;
  for (const auto& headset : who) {
    const auto set = [bridge = group_.setup().bridge, ways = headset->ways, share = *percent]() -> std::string {
      if (ways.empty()) return "It is not connected";
      // Headsets divide their volume into different numbers of steps, so the highest step is asked
      // for first.
      const auto printed = bridge.Shell(ways[0], std::string(ShellCommand::GetMediaVolume));
      int step, most;
      if (!printed) return printed.why;
      if (!AdbParsers::TryParseVolume(*printed, step, most) || most > 100) return "It doesn't tell how loud it is";
      // Dividing by 100.0 keeps the fraction for rounding: 25 percent of 15 steps is 3.75 and
      // becomes 4, where whole numbers would give 3. The reason is empty if it worked, and so is
      // this answer.
      return bridge.Shell(ways[0], ShellCommand::SetMediaVolume(Numbers::RoundToInt(most * share / 100.0))).why;
    };
    if (std::string why = co_await Workers::Run(set); !why.empty()) missing.push_back({headset->Title(), why});
  }
  Report("volume", missing, who.size());
}

Task<> HubTerminal::Start(Headsets who, std::string) {
  return Shell("start", std::move(who), ShellCommand::Launch(AppPackage),
               [](const std::string& printed) { return printed.find("No activities found") == std::string::npos; });
}

Task<> HubTerminal::Off(Headsets who, std::string) {
  // Here silence means success; whatever is printed instead is reported as the reason.
  return Shell("off", std::move(who), std::string(ShellCommand::PowerOff),
               [](const std::string& printed) { return Text::IsBlank(printed); });
}

Task<> HubTerminal::Install(Headsets who, std::string file) {
  // Read once and shared, so the workers use the same bytes instead of a copy for each headset.
  // The limit is 2147483648 bytes, and `size_t` is needed because that doesn't fit into a 32-bit
  // int.
  const auto content = std::make_shared<std::optional<std::string>>(Files::Read(file, size_t{2} << 30));
  if (!*content) {
    Print("\"" + file + "\" can't be read");
    co_return;
  }
  std::vector<HeadsetGroup::Missing> missing;
  for (const auto& headset : who) {
    // Awaited inside the loop, so the headsets are served one after another, and one that fails
    // doesn't keep the next from its turn.
    const std::string why = co_await Workers::Run([bridge = group_.setup().bridge, ways = headset->ways, content] {
      return ways.empty() ? "It is not connected" : bridge.Install(ways[0], **content);
    });
    if (!why.empty()) missing.push_back({headset->Title(), why});
  }
  Report("install", missing, who.size());
}

// ---- the rest

Task<> HubTerminal::WriteReport(Headsets, std::string file) {
  // The table and the paper have the same name, whichever of them was typed.
  std::filesystem::path path(file.empty() ? group_.setup().reportFile : file);
  // Removes just these two endings. A name like "group.1" keeps its dot and becomes "group.1.csv",
  // which is why the endings are appended below rather than replaced.
  if (path.extension() == ".csv" || path.extension() == ".pdf") path.replace_extension();
  const std::string table = path.string() + ".csv", paper = path.string() + ".pdf";
  Print(Files::Write(table, group_.ReportTable()) ? "The report is in " + table
                                                  : "The report could not be written: " + table);
  if (!outside_.paper) co_return;
  if (outside_.paper(group_.Report(), paper)) Print("and in " + paper);
}

Task<> HubTerminal::Wait(Headsets, std::string seconds) {
  // The condition doesn't ever hold, so the time runs out while the rest goes on. Text that isn't
  // a number waits one second.
  co_await group_.Until([] { return false; }, Numbers::ParseDouble(seconds).value_or(1));
}

Task<> HubTerminal::Help(Headsets, std::string) {
  for (const Command& command : Commands()) {
    std::string line = "  " + std::string(command.name) + " " + std::string(command.rest);
    // Pads to a column of 36, with at least two spaces before the description: 20 characters
    // become 36, and 40 become 42.
    line.resize(std::max<size_t>(line.size() + 2, 36), ' ');
    Print(line.append(command.about));
  }
  co_return;
}

Task<> HubTerminal::Quit(Headsets, std::string) {
  // Sets just a flag and leaves the ending to whoever reads it. The `co_return` makes this a
  // coroutine, without which there would be no Task to return.
  leaving_ = true;
  co_return;
}

}  // namespace Quelt::HeadsetHub
