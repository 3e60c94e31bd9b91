#include "controls/notice.h"

#include "controls/message_dialog.h"

int showNotice(const Notice& notice) {
  CKvMessageDlg message(notice.parent);
  message.setTitle(notice.title);
  message.addParagraph(notice.heading);
  if (!notice.body.empty()) message.addParagraph(notice.body);
  message.setShowOkButton(false);
  message.setCancelCaption(notice.button);
  return message.DoModal();
}
