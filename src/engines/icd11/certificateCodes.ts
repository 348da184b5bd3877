// A coded condition must carry exactly the WHO URI that its code stands for.
import { isFilledText } from '../../lib/guards';
import { refuse } from './certificateFields';
import { allConditions, type NormalCertificate } from './normalCertificate';
import type { WhoEngineApi } from './whoEngineApi';

/** The URIs of a cluster's codes are joined by its signs, " & " and " / ". Null when the engine lacks a code. */
export async function expectedExpressionUri(engine: WhoEngineApi, code: string): Promise<string | null> {
  if ((await engine.codeinfo(code))?.code !== code) return null;
  const pieces: string[] = [];
  for (const piece of code.split(/\s*([&/])\s*/)) {
    if (piece === '&' || piece === '/') {
      pieces.push(piece);
      continue;
    }
    const info = await engine.codeinfo(piece);
    if (info?.code !== piece || !isFilledText(info.stemId)) return null;
    pieces.push(info.stemId);
  }
  return pieces.join(' ');
}

export async function verifyCertificateCodes(engine: WhoEngineApi, certificate: NormalCertificate): Promise<void> {
  for (const { condition, path } of allConditions(certificate)) {
    if (condition.Code && (await expectedExpressionUri(engine, condition.Code)) !== condition.LinearizationURI) {
      refuse(`${path}.LinearizationURI`, 'Does not match the selected ICD-11 code.');
    }
  }
}
