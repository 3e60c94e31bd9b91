// Status codes. OdResult comes from the drawing database, HostStatus from the editor; the two are never mixed.
#pragma once

// Positive codes; gaps are numbers that are no longer in use.
enum OdResult : int {
  eOk = 0,
  eNotApplicable = 4,  // the operation does not apply to these objects
  eInvalidInput = 5,   // refused for any reason, or a damaged file of our own format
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
  eObjectToBeDeleted = 41,  // success, but the caller must delete the old object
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

// Exception with an OdResult. Throw by value, catch by reference.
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

// Statuses of the editor and of the kved…, kvdb… and kvut… functions.
enum HostStatus : int {
  RTNORM = 5100,    // success, a value was entered
  RTNONE = 5000,    // Enter without a value: use the default
  RTERROR = -5001,  // failure or nothing found; after a pick ERRNO has the reason
  RTCAN = -5002,    // cancelled with Esc
  RTREJ = -5003,    // input refused, ask again
  RTFAIL = -5004,
  RTKWORD = -5005,  // a keyword or free text: get it with kvedGetInput
  RTTOOLONG = -5008,
};
