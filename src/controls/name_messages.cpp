#include "controls/name_messages.h"

#include "controls/message_dialog.h"
#include "controls/notice.h"
#include "database/symbol_names.h"
#include "windows/resources.h"

namespace {

constexpr Text invalidTitles[] = {{25442, L"块 - 不支持的字符"},
                                  {25443, L"标注样式 - 不支持的字符"},
                                  {25444, L"多重引线样式 - 不支持的字符"},
                                  {25445, L"视图 - 不支持的字符"}};
constexpr Text invalidName{25446, L"名称 包含不支持的字符。"},
    invalidCharacters{25447, L"不支持以下字符：\n    \\ < > / ? \" : ; * | , = `"},
    emptyName{25449, L"名称 必须至少有一个字符长。"}, closeText{25448, L"关闭(&C)"};
constexpr Text badCharacters{25003, L"Name contains unsupported characters."};
constexpr Text theseAre{25004, L"Following characters are not supported\n \\<>/?\":;*|,=`"}, closeIt{24758, L"&Close"};

}  // namespace

int showInvalidNameCharsMessage(NameKind kind) {
  return showNotice({invalidTitles[int(kind)], invalidName, invalidCharacters, closeText});
}

int showEmptyNameMessage(const CString& title) {
  CKvMessageDlg message;
  message.setTitle(title);
  message.addParagraph(emptyName, true);
  message.setShowIcon(false);
  message.setAllowClose(false);
  message.setShowOkButton(false);
  message.setCancelCaption(closeText);
  return message.DoModal();
}

bool checkNameCharacters(const OdString& name, const OdString& title) {
  if (!name.empty() && !hasBadLetters(name)) return true;
  return showNotice({title, badCharacters, theseAre, closeIt, false}), false;
}
