// The two families of status codes, never mixed: OdResult from the drawing database, HostStatus from the editor.
#pragma once

// Results of the drawing database. Only these positive codes are in use.
enum OdResult : int {
  eOk = 0,
  eNotApplicable = 4,  // the operation does not apply to these objects
  eInvalidInput = 5,   // refused for any reason; a file of ours that is damaged
  eOutOfMemory = 9,
  eVertexCopyFailed = 16,
  eNoDatabase = 20,
  eNullObjectId = 21,
  eCastFailed = 25,
  eKeyNotFound = 26,
  eInvalidIndex = 28,
  eAlreadyInDb = 31,
  eNotASolid = 36,
  eNotAllowedForThisEntry = 39,
  eObjectToBeDeleted = 41,  // success with hand-over: the caller deletes the old object
  eDuplicateFile = 47,
  eFileAccessErr = 48,  // write-protected or not permitted
  eAttachCancelled = 53,
  eFileNotFound = 57,
  eNotThatKindOfClass = 63,
  eBadFileFormat = 67,
  eBadDxfSequence = 69,  // an expected subclass marker is missing
  eOnLockedLayer = 95,
  eDuplicateKey = 104,
  eSelfReference = 108,  // the block would contain itself
  eGeneralModelingFailure = 144,
  eNotPlanar = 152,
  eLinetypesMissing = 156,
  eVariableUnreadable = 162,
  eCannotScaleNonUniformly = 170,
  eProxyRefused = 208,
  eNameRefused = 225,
  eNullRecord = 227,
  eBadLayerStateFile = 251,
  eClassNotRegistered = 254,
  ePlotStylesMissing = 263,
  eGeneralFailure = 288,
  eHatchTooDense = 291,
  eNotADrawing = 305,
  eOutOfRange = 308,
  eClassAlreadyRegistered = 312,
  eNoEntryId = 397,
  eNotInGraph = 402,
  eNullTable = 417,
  eNoIntersections = 449,  // the shapes do not meet
  eRemoteFileCopied = 20000,
};

// Thrown by value, caught by reference.
class OdError {
 public:
  explicit OdError(OdResult code) : code_(code) {}
  virtual ~OdError() = default;
  OdResult code() const { return code_; }

 private:
  OdResult code_;
};

class OdError_NotThatKindOfClass final : public OdError {
 public:
  OdError_NotThatKindOfClass() : OdError(eNotThatKindOfClass) {}
};

// Statuses of the editor, and of the kved…, kvdb… and kvut… functions.
enum HostStatus : int {
  RTNORM = 5100,    // a value was given, done
  RTNONE = 5000,    // Enter on an empty answer; the caller's preset value stands
  RTERROR = -5001,  // failed or nothing found; ERRNO tells more after a pick
  RTCAN = -5002,    // Esc
  RTREJ = -5003,    // refused, ask again
  RTFAIL = -5004,
  RTKWORD = -5005,  // a keyword or free text; read it with kvedGetInput
  RTTOOLONG = -5008,
};
