; Marwen.exe runs Marwen without a black window, and shows why it stopped where that was a failure.
!include LogicLib.nsh

Name "Marwen"
OutFile "${OUT}"
Icon "marwen.ico"
SilentInstall silent
RequestExecutionLevel user
XPStyle on
ManifestDPIAware true
VIProductVersion 1.0.0.0
VIAddVersionKey FileDescription "Marwen"
VIAddVersionKey ProductName "Marwen"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey LegalCopyright ""

!macro Language NAME
  LoadLanguageFile "${NSISDIR}/Contrib/Language files/${NAME}.nlf"
!macroend
!include languages.nsh
!include texts.nsh

Section
  ; Nobody can remove a folder in which a program runs.
  SetOutPath "$TEMP"
  ReadEnvStr $0 MARWEN_UPDATE_BASE_URL
  ${If} $0 == ""
    System::Call 'kernel32::SetEnvironmentVariable(t "MARWEN_UPDATE_BASE_URL", t "${UPDATES}")'
  ${EndIf}
  nsExec::ExecToStack '"$EXEDIR\node.exe" "$EXEDIR\tools\start.mjs"'
  Pop $0
  Pop $1
  ${If} $0 != 0
    MessageBox MB_OK|MB_ICONSTOP "$(STOPPED)$\r$\n$\r$\n$1"
  ${EndIf}
SectionEnd
