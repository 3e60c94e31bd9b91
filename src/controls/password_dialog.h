#pragma once

// While it exists, the user is asked for the passwords of protected files whose pages are opened.
class PasswordQuestions {
 public:
  PasswordQuestions();
  ~PasswordQuestions();
  PasswordQuestions(const PasswordQuestions&) = delete;
};
