#include <fcntl.h>
#include <sys/file.h>

#include <charconv>
#include <csignal>
#include <cstdio>

#include "base/Text.h"
#include "base/data/Files.h"
#include "service/Service.h"

namespace {
constexpr char usage[] =
    "quelt-service --port N --data FOLDER\n"
    "  --settings FILE  more of these options, one a line and without dashes: port 8443\n"
    "  --url URL     where people reach it, as in https://quelt.example.org: for links in emails and to files\n"
    "  --address A   listen there instead of on this machine alone (127.0.0.1)\n"
    "  --plain       without TLS; only on this machine\n"
    "  --proxy       requests come through a proxy on this machine, which says in X-Forwarded-For who asks\n"
    "  --sendmail PROGRAM  takes emails, as /usr/sbin/sendmail does; without it they lie in FOLDER/mail\n"
    "  --local-accounts  begins with three accounts whose passwords everybody knows, and lets them sign in; only "
    "where\n"
    "                no other machine reaches this service, also not through a proxy\n"
    "  --studio-key KEY  with it other programs may open the avatar studio; with --local-accounts that is pk_local\n"
    "  --while-used FILE  ends when no program holds a lock on that file any more\n"
    "quelt-service --data FOLDER --make-admin NAME\n"
    "                makes somebody who has an account there an administrator, also while the service runs\n";

int Complain(const std::string& line) {
  std::fprintf(stderr, "quelt-service: %s\n", line.c_str());
  return 1;
}

// Takes the lock and keeps it: who comes now waits until this service has gone.
bool Unused(const std::string& file) {
  static int lock = file.empty() ? -1 : open(file.c_str(), O_RDWR | O_CLOEXEC);
  return lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) == 0;
}
// The options in a file, as if they stood in the command. There, everybody on this machine could read the secrets.
std::optional<std::vector<std::string>> WordsIn(const std::string& file) {
  const std::optional<std::string> text = Files::Read(file);
  if (!text) return std::nullopt;
  std::vector<std::string> words;
  for (const std::string& whole : Text::Lines(*text)) {
    const std::string line = Text::Trim(whole);
    if (line.empty() || line[0] == '#') continue;
    const size_t end = std::min(line.find_first_of(" \t"), line.size());
    words.push_back("--" + line.substr(0, end));
    if (end < line.size()) words.push_back(Text::Trim(line.substr(end)));
  }
  return words;
}

struct Options {
  Service::Settings settings{.port = -1};
  std::string users, administrator;
  bool help = false;

  // Answers what is wrong with them, or nothing.
  std::string Read(const std::vector<std::string>& words, bool inFile = false) {
    const std::map<std::string, bool*, std::less<>> flags{{"--help", &help},
                                                          {"--plain", &settings.plain},
                                                          {"--proxy", &settings.proxy},
                                                          {"--local-accounts", &settings.localAccounts}};
    const std::map<std::string, std::string*, std::less<>> texts{
        {"--address", &settings.address},      {"--url", &settings.url}, {"--sendmail", &settings.sendmail},
        {"--studio-key", &settings.studioKey}, {"--while-used", &users}, {"--make-admin", &administrator}};
    for (size_t i = 0; i < words.size(); ++i) {
      const std::string& name = words[i];
      if (const auto flag = flags.find(name); flag != flags.end()) {
        *flag->second = true;
        continue;
      }
      const auto text = texts.find(name);
      const bool isFile = name == "--settings" && !inFile;
      if (text == texts.end() && name != "--data" && name != "--port" && !isFile)
        return "unknown option " + name + "\n" + usage;
      if (i + 1 == words.size()) return name + " needs a value";
      const std::string& value = words[++i];
      if (text != texts.end()) *text->second = value;
      if (name == "--data") settings.data = value;
      if (name == "--port") {
        const char* end = value.data() + value.size();
        const auto read = std::from_chars(value.data(), end, settings.port);
        if (read.ptr != end || read.ec != std::errc() || settings.port < 0 || settings.port > 65535)
          return "\"" + value + "\" is no port";
      }
      if (isFile) {
        const std::optional<std::vector<std::string>> more = WordsIn(value);
        if (!more) return "cannot read " + value;
        if (std::string wrong = Read(*more, true); !wrong.empty()) return value + ": " + wrong;
      }
    }
    return {};
  }
};
}  // namespace

int main(int count, char** values) {
  Options options;
  if (std::string wrong = options.Read({values + 1, values + count}); !wrong.empty()) return Complain(wrong);
  if (options.help) {
    std::fputs(usage, stdout);
    return 0;
  }
  Service::Settings& settings = options.settings;
  const std::string& users = options.users;
  if (const std::string& name = options.administrator; !name.empty()) {
    const std::string wrong = Service::MakeAdministrator(settings.data, name);
    if (!wrong.empty()) return Complain(wrong);
    std::printf("%s is an administrator now\n", name.c_str());
    return 0;
  }
  if (settings.port < 0 || settings.data.empty())
    return Complain(std::string("it needs a port and a folder\n") + usage);

  if (settings.localAccounts && settings.studioKey.empty()) settings.studioKey = "pk_local";

  // Every thread inherits this: the signals wait for the line below.
  sigset_t ending;
  sigemptyset(&ending);
  sigaddset(&ending, SIGINT);
  sigaddset(&ending, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &ending, nullptr);

  Service service;
  if (std::string problem = service.Open(settings); !problem.empty()) {
    if (!users.empty()) std::printf("%s\n", problem.c_str());  // the program that started it reads the first line
    return Complain(problem);
  }
  std::printf("Quelt's service listens at %s\n", service.Address().c_str());
  std::fflush(stdout);
  timespec second{1, 0};
  while (sigtimedwait(&ending, nullptr, &second) < 0 && !Unused(users)) {}
  return 0;
}
