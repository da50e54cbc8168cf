/*
 * Checks both directions of the talk with a headset over adb: the requests and shell commands that
 * go out, and the printed answers that are read back. The first tests need no device, since the
 * wire helpers, command builders and parsers work on plain text. The last one joins the parts: a
 * played headset is attached to a bridge server, the server runs `StatusProbe::Command` on it, and
 * `StatusProbe::Parse` reads what was printed.
 */
#include <gtest/gtest.h>

#include "headsets/ArgumentError.h"
#include "headsets/bridge/AdbParsers.h"
#include "headsets/bridge/AdbWire.h"
#include "headsets/bridge/ShellCommand.h"
#include "tests/support/headsets/OwnBridge.h"

using namespace Quelt::HeadsetHub;

TEST(AdbWireTest, WritesLengthsAndChecksNames) {
  // The length goes in front as four hex digits: twelve bytes give 000c.
  EXPECT_EQ(AdbWire::EncodeRequest("host:version"), "000chost:version");
  EXPECT_EQ(AdbWire::EncodeRequest(std::string(4096, 'a')).substr(0, 5), "1000a");
  // The limit counts bytes, not letters: é takes two in UTF-8, so this is 4097 bytes, one more
  // than the request above.
  EXPECT_THROW(AdbWire::EncodeRequest(std::string(4095, 'a') + "é"), ArgumentError);
  int value = 7;
  EXPECT_TRUE(AdbWire::TryParseHex4("0FfA", 0, value));
  EXPECT_EQ(value, 4090);
  EXPECT_FALSE(AdbWire::TryParseHex4("00g1", 0, value));
  // A failed parse leaves 0 behind, not the 4090 from before.
  EXPECT_EQ(value, 0);
  // From offset 1 only three digits are left.
  EXPECT_FALSE(AdbWire::TryParseHex4("0000", 1, value));
  EXPECT_FALSE(AdbWire::IsOkay("OKA") || AdbWire::IsFail("OKA"));

  for (const char* good : {"192.168.1.23:5555", "[fe80::1]:5555", "10.0.0.1:65535"}) {
    EXPECT_TRUE(AdbWire::IsValidHostPort(good)) << good;
  }
  // Ports run from 1 to 65535, and brackets belong to IPv6 alone. The sign and the space are here
  // because common number readers would let them pass.
  for (const char* bad : {"", "headset:5555", "10.0.0.1:0", "10.0.0.1:65536", "10.0.0.1:", ":5555", "[10.0.0.1]:5555",
                          "10.0.0.1:+55", "10.0.0.1: 55", "10.0.0.1", "fe80::1:5555"}) {
    EXPECT_FALSE(AdbWire::IsValidHostPort(bad)) << bad;
  }
  for (const std::string& good : {"192.168.1.23:5555", "adb-1WMHH-abc._adb-tls-connect._tcp"}) {
    EXPECT_TRUE(AdbWire::IsValidSerial(good)) << good;
  }
  for (const std::string& bad : {std::string(129, 'a'), std::string("a b"), std::string("a/b"), std::string()}) {
    EXPECT_FALSE(AdbWire::IsValidSerial(bad)) << bad;
  }
}

TEST(ShellCommandTest, LetsNoValueChangeWhatACommandDoes) {
  EXPECT_EQ(ShellCommand::Launch("com.example.app"),
            "monkey -p 'com.example.app' -c android.intent.category.LAUNCHER 1");
  EXPECT_EQ(ShellCommand::StartHubWithCode("com.example.app", "004211"),
            "am start-foreground-service -n 'com.example.app/com.quelt.hub.HubService' --es pair_code 004211");
  // A quote can't stand inside single quotes, so the text is closed, an escaped quote is added,
  // and the text is opened again.
  EXPECT_EQ(ShellCommand::Quote("it's"), "'it'\\''s'");
  // Without the two quotes an empty value would vanish from the command, and the next word would
  // take its place.
  EXPECT_EQ(ShellCommand::Quote(""), "''");
  EXPECT_EQ(ShellCommand::InstallTemp("quelt-scrcpy.jar"), "pm install -r '/data/local/tmp/quelt-scrcpy.jar'");
  EXPECT_EQ(ShellCommand::SetMediaVolume(100), "cmd media_session volume --stream 3 --set 100");
  // A package name needs at least two parts, each beginning with a letter, without hyphens or
  // shell signs. The last one is 256 characters long.
  for (const std::string& bad :
       {std::string("app"), std::string("com.1app"), std::string("com.my-app"), std::string("com..app"),
        std::string("com.app;reboot"), std::string("com.app\n"), "a." + std::string(254, 'b')}) {
    EXPECT_THROW(ShellCommand::ForceStop(bad), ArgumentError) << bad;
  }
  // Only a plain file name may follow the temporary folder: a dot name or a slash would lead out
  // of it or to the folder itself.
  for (const std::string& bad : {std::string("."), std::string(".."), std::string("a/b"), std::string(97, 'a')}) {
    EXPECT_THROW(ShellCommand::RemoveTemp(bad), ArgumentError) << bad;
  }
  for (const char* bad : {"12345", "1234567", "12a456"}) {
    EXPECT_THROW(ShellCommand::StartHubWithCode("com.example.app", bad), ArgumentError) << bad;
  }
  EXPECT_THROW(ShellCommand::SetMediaVolume(101), ArgumentError);
  EXPECT_THROW(ShellCommand::SetMediaVolume(-1), ArgumentError);
  EXPECT_THROW(ShellCommand::GrantPermission("com.example.app", "android.permission.CAMERA"), ArgumentError);
  // The length is given because a C string would end at the zero byte, and `Quote` would see just
  // "a".
  EXPECT_THROW(ShellCommand::Quote(std::string_view("a\0b", 3)), ArgumentError);
}

TEST(AdbParsersTest, ReadDeviceLists) {
  // Of these lines three are devices. The heading, the daemon's note, the blank line and "lonely",
  // which has no state, are passed over, and the carriage return must not end up in a field.
  const auto devices = AdbParsers::ParseDeviceList(
      "List of devices attached\n* daemon started successfully\n"
      "1WMHH0000000 device usb:1-1 product:alpha model:Model_X device:alpha transport_id:3\r\n"
      "192.168.1.23:5555 unauthorized transport_id:4\nlonely\nADB7 no permissions; see [http://example.com]\n\n");
  ASSERT_EQ(devices.size(), 3u);
  EXPECT_EQ(devices[0], (AdbDeviceEntry{"1WMHH0000000", AdbDeviceState::Device, "Model X", "alpha", "3", false}));
  EXPECT_EQ(devices[1],
            (AdbDeviceEntry{"192.168.1.23:5555", AdbDeviceState::Unauthorized, std::nullopt, std::nullopt, "4", true}));
  // This state is two words with more text behind it, so cutting the line at spaces alone wouldn't
  // find it.
  EXPECT_EQ(devices[2].State, AdbDeviceState::NoPermissions);
}

TEST(AdbParsersTest, ReadBatteries) {
  struct Case {
    const char* text;
    BatteryInfo battery;
  };
  // The charge is level times 100 by scale, rounded down: 1 of 8 is 12.5 and gives 12. Status 2
  // means charging by itself, while status 5, full, counts only with a powered source. Without a
  // level nothing is known.
  for (const Case& one : {Case{"level: 50\nscale: 200", {25, false}},
                          {"  level: 85\r\n", {85, false}},
                          {"level: 1\nscale: 8", {12, false}},
                          {"status: 5\nUSB powered: true\nlevel: 100", {100, true}},
                          {"status: 5\nUSB powered: false\nlevel: 100", {100, false}},
                          {"status: 2\nlevel: 3", {3, true}},
                          {"status: 2\nUSB powered: true", BatteryInfo::Unknown},
                          {"", BatteryInfo::Unknown}}) {
    EXPECT_EQ(AdbParsers::ParseBattery(one.text), one.battery) << one.text;
  }
}

TEST(AdbParsersTest, ReadWhatElseAHeadsetPrints) {
  const std::string front = "topResumedActivity=ActivityRecord{a1b2c3 u0 com.example.app/.MainActivity t12}";
  EXPECT_EQ(AdbParsers::ParseForegroundPackage(front), "com.example.app");
  EXPECT_EQ(AdbParsers::ParseForegroundPackage("/sdcard 1/2"), std::nullopt);
  int step, most;
  EXPECT_TRUE(AdbParsers::TryParseVolume("volume is 7 in range [0..15]", step, most));
  // Checks both numbers at once: 7 * 100 + 15.
  EXPECT_EQ(step * 100 + most, 715);
  EXPECT_FALSE(AdbParsers::TryParseVolume("volume is 16 in range [0..15]", step, most));
  EXPECT_FALSE(AdbParsers::TryParseVolume("volume is loud", step, most));
  EXPECT_EQ(AdbParsers::ParseInetAddress("inet 192.168.1.23/24 brd 192.168.1.255 scope global wlan0"), "192.168.1.23");
  // The first address has three parts and the second no prefix length, so neither is taken.
  EXPECT_EQ(AdbParsers::ParseInetAddress("inet 192.168.1/24 inet 10.0.0.1"), std::nullopt);
  // The result is sorted, and a name without a dot is dropped.
  EXPECT_EQ(AdbParsers::ParsePackages("package:com.b.app\r\npackage:com.a.app\npackage:bad\nelse"),
            (std::vector<std::string>{"com.a.app", "com.b.app"}));
  // The marker line cuts the output into battery, foreground program and wearing, in this order.
  // Parts that are absent, as in the next check, read as unknown.
  EXPECT_EQ(StatusProbe::Parse("level: 40\n--quelt-hub--\n" + front + "\n--quelt-hub--\nState: HEADSET_UNMOUNTED"),
            (StatusProbe::Result{{40, false}, "com.example.app", WornState::NotWorn}));
  EXPECT_EQ(StatusProbe::Parse("level: 40"), (StatusProbe::Result{{40, false}, std::nullopt, WornState::Unknown}));
}

// The bridge's own server stands between the two here.
TEST(AdbServerTest, ReachesAPlayedHeadset) {
  OwnBridge bridge;
  PlayedHeadset headset({.id = "visor.7", .name = "Visor 7"});
  const std::string serial = bridge.Attach(headset);
  const auto devices = bridge.server.Devices();
  ASSERT_TRUE(devices) << devices.why;
  const auto found = std::ranges::find(*devices, serial, &AdbDeviceEntry::Serial);
  ASSERT_NE(found, devices->end());
  EXPECT_EQ(found->State, AdbDeviceState::Device);
  EXPECT_EQ(found->Model, "Visor 7");

  headset.SetDevice({.battery = 15, .charging = true});
  // The probe's command and its parser have to change together: this is where the printed text of
  // one meets the other.
  const auto printed = bridge.server.Shell(serial, std::string(StatusProbe::Command));
  ASSERT_TRUE(printed) << printed.why;
  EXPECT_EQ(StatusProbe::Parse(*printed).Battery, (BatteryInfo{15, true}));

  // Its bridge says OKAY to all of these.
  EXPECT_EQ(bridge.server.Install(serial, "PK" + std::string(300'000, 'x')), "");
  // A refused install isn't a failed connection: the headset's own words come back as text, and
  // empty text means success.
  EXPECT_EQ(bridge.server.Install(serial, "a letter"), "Failure [INSTALL_PARSE_FAILED_NOT_APK]");
  EXPECT_EQ(bridge.server.Push(serial, "x", "/etc/passwd"), "Permission denied");
  const auto nobody = bridge.server.Connect("127.0.0.1:1");
  EXPECT_FALSE(nobody);
  EXPECT_NE(nobody.why, "");
  EXPECT_FALSE(bridge.server.Open(serial, "localabstract:nothing"));
  EXPECT_FALSE(bridge.server.Shell("no such headset", "reboot"));
}
