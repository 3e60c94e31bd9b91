// The entry points that the host program looks up.
extern "C" int odrxGetAPIVersion(int& major, int& minor, int& revision, int& build) {
  major = 3, minor = 5, revision = 0, build = 0;
  return 0;
}
