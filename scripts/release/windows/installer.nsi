; Installs Marwen for one user by a double click, and opens it. What he enters stays elsewhere, in his own data folder.
!include FileFunc.nsh
!include LogicLib.nsh
!include MUI2.nsh
!include WinVer.nsh
!include WordFunc.nsh
!include x64.nsh

!define LISTED "Software\Microsoft\Windows\CurrentVersion\Uninstall\Marwen"
!define RELEASE "$INSTDIR\dist\marwen"

Name "Marwen"
BrandingText "Marwen ${VERSION}"
OutFile "${OUT}"
InstallDir "$LOCALAPPDATA\Programs\Marwen"
InstallDirRegKey HKCU "${LISTED}" InstallLocation
RequestExecutionLevel user
ManifestDPIAware true
SetCompressor /SOLID lzma
SetCompressorDictSize 64
AllowSkipFiles off
AutoCloseWindow true
ShowInstDetails nevershow
ShowUninstDetails nevershow

!define MUI_ICON "marwen.ico"
!define MUI_UNICON "marwen.ico"
!define MUI_UNCONFIRMPAGE_TEXT_TOP "$(KEPT)"
!insertmacro MUI_PAGE_INSTFILES
!insertmacro MUI_UNPAGE_CONFIRM
!insertmacro MUI_UNPAGE_INSTFILES
!macro Language NAME
  !insertmacro MUI_LANGUAGE ${NAME}
!macroend
!include languages.nsh
!include texts.nsh

; Windows neither replaces nor removes a program that runs.
!macro RequireClosed PROGRAM
  ${Do}
    ${IfNot} ${FileExists} "$INSTDIR\${PROGRAM}"
      ${ExitDo}
    ${EndIf}
    ClearErrors
    FileOpen $0 "$INSTDIR\${PROGRAM}" a
    ${IfNot} ${Errors}
      FileClose $0
      ${ExitDo}
    ${EndIf}
    MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "$(CLOSE_FIRST)" /SD IDCANCEL IDRETRY +3
    SetErrorLevel 1
    Quit
  ${Loop}
!macroend

Function .onInit
  ${IfNot} ${RunningX64}
  ${OrIfNot} ${AtLeastWin10}
    MessageBox MB_OK|MB_ICONSTOP "$(TOO_OLD)" /SD IDOK
    Abort
  ${EndIf}
  ; Updates come without this installer, which may have lain around since.
  nsExec::ExecToStack '"$INSTDIR\node.exe" -p "require(process.argv[1]).version.split(/[-+\s]/)[0]" "${RELEASE}\app\config\release-info.json"'
  Pop $0
  Pop $1
  ${If} $0 == 0
    ${VersionCompare} "$1" "${NUMBER}" $2
    ${If} $2 == 1
      MessageBox MB_OK|MB_ICONINFORMATION "$(NEWER_THERE)" /SD IDOK
      Call Open
      Abort
    ${EndIf}
  ${EndIf}
  !insertmacro RequireClosed node.exe
  !insertmacro RequireClosed Marwen.exe
  ; The former version goes before the new one is there.
  ${GetRoot} "$LOCALAPPDATA" $0
  ${DriveSpace} "$0\" "/D=F /S=M" $1
  ${If} $1 < 300
    MessageBox MB_OK|MB_ICONSTOP "$(DISK_FULL)" /SD IDOK
    Abort
  ${EndIf}
FunctionEnd

Function Open
  ${IfNot} ${Silent}
    Exec '"$INSTDIR\Marwen.exe"'
  ${EndIf}
FunctionEnd

Function .onInstSuccess
  Call Open
FunctionEnd

Section
  SetDetailsPrint none
  ; Settings of the page belong to this installation.
  InitPluginsDir
  CopyFiles /SILENT "${RELEASE}\page\page-config.js" "$PLUGINSDIR"
  RMDir /r "$INSTDIR\dist"
  SetOutPath "${RELEASE}"
  File /r "${MARWEN}/*"
  CopyFiles /SILENT "$PLUGINSDIR\page-config.js" "${RELEASE}\page"

  SetOutPath "$INSTDIR\tools"
  File "../../../tools/*.mjs"
  SetOutPath "$INSTDIR\node_modules\better-sqlite3"
  File "better-sqlite3/package.json"
  ; Modules of others are copied into this folder.
  CreateDirectory "$INSTDIR\modules"
  SetOutPath "$INSTDIR"
  File "package.json"
  File "${NODE}"
  File "${STARTER}"
  WriteUninstaller "$INSTDIR\Uninstall.exe"

  CreateShortcut "$DESKTOP\Marwen.lnk" "$INSTDIR\Marwen.exe"
  CreateShortcut "$SMPROGRAMS\Marwen.lnk" "$INSTDIR\Marwen.exe"
  WriteRegStr HKCU "${LISTED}" DisplayName "Marwen"
  WriteRegStr HKCU "${LISTED}" DisplayIcon "$INSTDIR\Marwen.exe"
  WriteRegStr HKCU "${LISTED}" InstallLocation "$INSTDIR"
  WriteRegStr HKCU "${LISTED}" UninstallString '"$INSTDIR\Uninstall.exe"'
  WriteRegStr HKCU "${LISTED}" QuietUninstallString '"$INSTDIR\Uninstall.exe" /S'
  WriteRegDWORD HKCU "${LISTED}" NoModify 1
  WriteRegDWORD HKCU "${LISTED}" NoRepair 1
SectionEnd

Function un.onInit
  !insertmacro RequireClosed node.exe
  !insertmacro RequireClosed Marwen.exe
FunctionEnd

Section Uninstall
  SetDetailsPrint none
  Delete "$DESKTOP\Marwen.lnk"
  Delete "$SMPROGRAMS\Marwen.lnk"
  DeleteRegKey HKCU "${LISTED}"
  RMDir /r "$INSTDIR\dist"
  RMDir /r "$INSTDIR\tools"
  RMDir /r "$INSTDIR\node_modules"
  Delete "$INSTDIR\package.json"
  Delete "$INSTDIR\node.exe"
  Delete "$INSTDIR\Marwen.exe"
  Delete "$INSTDIR\Uninstall.exe"
  ; These two stay where somebody has put something of his own into them.
  RMDir "$INSTDIR\modules"
  RMDir "$INSTDIR"
SectionEnd
