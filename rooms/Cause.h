/*
 * Numbers the reasons for which a room's line can end and turns each into its name for the log.
 */
#pragma once

// Why a room's line ended. The numbers are fixed: they are told, logged and compared.
enum class Cause {
  None = 0,
  ExceptionOnConnect = 1,
  NameLookUp = 2,
  BadServerAddress = 3,
  Exception = 4,
  SendException = 5,
  ReceiveException = 6,
  ServerTimeout = 7,
  ClientTimeout = 8,
  ServerLogic = 9,
  ServerReasonUnknown = 10,
  InvalidAuthentication = 11,
  AuthenticationRefused = 12,
  // The numbers jump from 12 to 17 and on to 20, so a cause can't serve as an index without gaps.
  ClientLogic = 17,
  ApplicationQuit = 20,
};

constexpr const char* NameOf(Cause cause) {
  // Without a default the compiler can warn when a new cause has no name here.
  switch (cause) {
    case Cause::None: return "None";
    case Cause::ExceptionOnConnect: return "ExceptionOnConnect";
    case Cause::NameLookUp: return "NameLookUp";
    case Cause::BadServerAddress: return "BadServerAddress";
    case Cause::Exception: return "Exception";
    case Cause::SendException: return "SendException";
    case Cause::ReceiveException: return "ReceiveException";
    case Cause::ServerTimeout: return "ServerTimeout";
    case Cause::ClientTimeout: return "ClientTimeout";
    case Cause::ServerLogic: return "ServerLogic";
    case Cause::ServerReasonUnknown: return "ServerReasonUnknown";
    case Cause::InvalidAuthentication: return "InvalidAuthentication";
    case Cause::AuthenticationRefused: return "AuthenticationRefused";
    case Cause::ClientLogic: return "ClientLogic";
    case Cause::ApplicationQuit: return "ApplicationQuit";
  }
  // A value cast from a number outside the list, such as 13, matches no case and gets this name.
  return "Unknown";
}
